/*
 * Offers dispatch to agents as three MCP tools. `dispatchMcpFor` checks the input's shape and
 * passes it to `dispatchToolHandlers`, which works through `DispatchCalls` and turns results and
 * errors into tool texts. `DISPATCH_SERVER` describes the same tools for the consent step, so the
 * tool names in both places must agree. Sending an order looks up the agent, sends, then polls the
 * list until a report or the time limit.
 */
import { setTimeout as timerWait } from 'node:timers/promises'
import { DISPATCH_ACTIONS, type DispatchOrder, isOrderRunning, orderHasReport } from '@pelmoria/contract'
import { textField, withDetail } from '../approvals'
import { type OwnServer, toolError, toolServer, toolTexts } from '../tool-servers'
import type { DispatchCalls } from './dispatch-service'
import { DISPATCH_MCP_COPY as COPY, DISPATCH_INSTRUCTIONS, DISPATCH_TOOL_TEXTS, UNNAMED_AGENT } from './texts'

/** The assistant never needs consent for these tools, since it looks after the remote PCs. */
const readTool =
  (line: string): OwnServer['tools'][string] =>
  (_, { kind }) => ({ line, unasked: kind === 'zun' ? 'always' : 'auto' })

export const DISPATCH_SERVER: OwnServer = {
  name: 'pelmoria-dispatch',
  tools: {
    dispatch_agents: readTool('원격 PC 목록 보기'),
    dispatch_order: {
      // The action is the model's input, so the consent line shows it only if all of it has the
      // expected form: `network.check` appears, while `network.check now` leaves the detail empty.
      line: (input) =>
        withDetail('원격 점검 보내기', /^[a-z]+\.[a-z_]+$/.exec(textField(input, 'action'))?.[0] ?? ''),
      unasked: 'auto',
    },
    dispatch_report: readTool('원격 점검 보고 읽기'),
  },
}

const POLL_MS = 1000

interface ToolDeps {
  calls: Pick<DispatchCalls, 'list' | 'order'>
  /** Whether the app is on. The person can switch it off while a conversation is running. */
  installed(): boolean
  /**
   * Measured with the real `Date.now`, not the engine's clock.
   */
  waitMs?: number
  sleep?(ms: number): Promise<unknown>
}

const orderTexts = (order: DispatchOrder, agent: string): string[] => {
  const { id, action, args, state, error, note, result } = order
  // `JSON.stringify` leaves out undefined fields, so an order without an error has no `error` key.
  const head = JSON.stringify({ order: id, agent, action, args, state, error, note })
  return orderHasReport(order) ? [head, COPY.from(agent), JSON.stringify(result)] : [head]
}

const dispatchToolHandlers = ({ calls, installed, waitMs = 40_000, sleep = timerWait }: ToolDeps) => {
  const list = () => {
    // Checked at each listing, so also at each poll: switching the app off ends a wait that is
    // under way.
    if (!installed()) throw new Error(COPY.off)
    return calls.list()
  }
  // `run` must be async, because a plain throw before its promise exists would pass by the error
  // branch.
  const handler =
    <Input>(run: (input: Input) => Promise<string[]>) =>
    (input: Input) =>
      run(input).then(
        (items) => toolTexts(...items),
        (error: Error) => toolError(error.message),
      )

  return {
    dispatch_agents: handler<object>(async () => {
      const active = (await list()).agents.filter(({ state }) => state === 'active')
      const agents = active.map(({ id, name, os, online, ...agent }) => ({
        id,
        name,
        os,
        online,
        off_here: agent.off,
        last_seen: agent.lastSeen,
        actions: agent.actions,
        allow: agent.choices,
        allow_error: agent.allowError,
      }))
      return [JSON.stringify({ agents })]
    }),

    dispatch_order: handler(async (input: { agent: string; action: string; args?: object }) => {
      // Searches the inactive agents too, so that a revoked one gets a different answer from an
      // unknown id.
      const agent = (await list()).agents.find(({ id }) => id === input.agent)
      if (!agent) throw new Error(COPY.noAgent(input.agent))
      if (agent.state !== 'active') throw new Error(COPY.notActive(agent.name))
      let order = await calls.order(agent.id, input.action, input.args)
      const limit = Date.now() + waitMs
      while (isOrderRunning(order) && Date.now() < limit) {
        await sleep(POLL_MS)
        // If the list lacks the order, the last known state stays and polling goes on until the
        // limit.
        order = (await list()).orders.find(({ id }) => id === order.id) ?? order
      }
      if (!isOrderRunning(order)) return orderTexts(order, agent.name)
      // Running out of time is no error: the order stays sent, and its id lets the model ask
      // later.
      return [JSON.stringify({ order: order.id, state: order.state }), COPY.waiting(order.id)]
    }),

    dispatch_report: handler(async (input: { order: string }) => {
      const { agents, orders } = await list()
      const order = orders.find(({ id }) => id === input.order)
      if (!order) throw new Error(COPY.noOrder(input.order))
      return orderTexts(order, agents.find(({ id }) => id === order.agent)?.name ?? UNNAMED_AGENT)
    }),
  }
}

export const dispatchMcpFor = (deps: ToolDeps) =>
  toolServer(DISPATCH_SERVER.name, DISPATCH_INSTRUCTIONS, ({ tool, z }) => {
    const words = DISPATCH_TOOL_TEXTS
    const handlers = dispatchToolHandlers(deps)
    // Unknown keys are rejected here, but which keys an action needs is left to `checkOrder`:
    // `network.check` with `{}` passes this schema and is refused there.
    const args = z.strictObject({
      host: z.string().optional(),
      name: z.string().optional(),
      log: z.enum(['System', 'Application']).optional(),
      count: z.number().int().optional(),
      app: z.string().optional(),
      lines: z.number().int().optional(),
    })
    const order = {
      agent: z.string().min(1).max(100).describe(words.agentId),
      action: z.enum(DISPATCH_ACTIONS).describe(words.action),
      args: args.optional().describe(words.args),
    }
    const report = { order: z.string().min(1).max(40).describe(words.orderId) }
    return [
      tool('dispatch_agents', words.agents, {}, handlers.dispatch_agents),
      tool('dispatch_order', words.order, order, handlers.dispatch_order),
      tool('dispatch_report', words.report, report, handlers.dispatch_report),
    ]
  })
