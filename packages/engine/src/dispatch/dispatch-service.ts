/*
 * Stands between the engine and the central dispatch program reached through `CentralLink`. `make`
 * returns two sets of functions: `calls` for agents and the alert watcher, and `handlers` for the
 * contract methods, which reuse `calls` to list and to order. A request first passes
 * `requireCentral`, then goes out as a named operation, and its answer is parsed into contract
 * types before a caller sees it. Nothing is kept between requests.
 */
import {
  type DispatchMethods,
  type DispatchOrder,
  type DispatchView,
  fields,
  finite,
  text,
} from '@pelmoria/contract'
import type { Handlers, Log } from '../core'
import { alertsOf, type DispatchAlert, orderOf, toDispatchView } from './central-answers'
import type { CentralLink } from './central-link'
import { checkOrder } from './check-order'
import { DISPATCH_OFF, NO_NETWORK } from './texts'

interface DispatchDeps {
  /** Null where the network program is missing. */
  central: Pick<CentralLink, 'running' | 'call'> | null
  /** Whether the central process has run on this PC before. */
  hasState(): boolean
  /** Whether the person has switched the dispatch app on. */
  enabled(): boolean
  log: Log
}

/**
 * What agents and the alert watcher may call. Only the person pairs and revokes agents, and marks orders as confirmed
 * or closed.
 */
export interface DispatchCalls {
  list(): Promise<DispatchView>
  order(agent: unknown, action: unknown, args: unknown): Promise<DispatchOrder>
  resend(orderId: string): Promise<DispatchOrder>
  alerts(): Promise<DispatchAlert[]>
}

/** Makes the dispatch service. */
export const make = ({ central, hasState, enabled, log }: DispatchDeps) => {
  // The switch is checked first, so with both missing the error is `DISPATCH_OFF`. This throws at
  // once, but its callers are async functions, so theirs is a rejected promise; the `.catch` in
  // `DispatchAlerts.tick` depends on that.
  const requireCentral = () => {
    if (!enabled()) throw new Error(DISPATCH_OFF)
    if (!central) throw new Error(NO_NETWORK)
    return central
  }
  const callForOrder = async (op: string, params: object): Promise<DispatchOrder> => {
    const order = orderOf(fields(await requireCentral().call(op, params)))
    if (!order) throw new Error('pelmoria-network: no order in the answer')
    return order
  }

  const calls: DispatchCalls = {
    // Listing alone does not start the central process if it has never run.
    async list() {
      const central = requireCentral()
      // The empty object goes through the same parser as a real answer and gives a view with a
      // null central and empty lists.
      return toDispatchView(central.running || hasState() ? await central.call('list') : {})
    },
    async order(agent, action, args) {
      // Runs before the central is needed, so bad arguments are refused even while the app is off.
      const checked = checkOrder(action, args)
      if (typeof agent !== 'string') throw new Error('refused: no agent')
      const order = await callForOrder('order', { agent, ...checked })
      log('dispatch.order', null, { agent, action, order: order.id })
      return order
    },
    async resend(from) {
      // The answer is a new order with its own id, so the log line names both ids.
      const order = await callForOrder('resend', { order: from })
      log('dispatch.resend', null, { from, order: order.id })
      return order
    },
    alerts: async () => alertsOf(await requireCentral().call('alerts')),
  }

  const handlers: Handlers<DispatchMethods> = {
    'dispatch.list': calls.list,
    'dispatch.pairCode': async () => {
      const answer = fields(await requireCentral().call('pair_code'))
      const [code, central] = [answer.code, answer.central].map(text)
      const expiresAt = finite(answer.expires_at)
      // An empty code or central counts as missing, but an expiry of 0 would pass, since only
      // `undefined` is rejected.
      if (!code || !central || expiresAt === undefined) {
        throw new Error('pelmoria-network: no pairing code in the answer')
      }
      log('dispatch.code', null, { expiresAt })
      return { code, expiresAt, central }
    },
    'dispatch.answer': async ({ agent, allow }) => {
      // Only a literal `true` admits the agent; 1 or "yes" is sent on as false.
      const answer = { agent, allow: allow === true }
      await requireCentral().call('answer', answer)
      log('dispatch.answer', null, answer)
      return { ok: true }
    },
    'dispatch.revoke': async ({ agent }) => {
      await requireCentral().call('revoke', { agent })
      log('dispatch.revoke', null, { agent })
      return { ok: true }
    },
    'dispatch.order': async ({ agent, action, args }) => ({ order: await calls.order(agent, action, args) }),
    'dispatch.settle': async ({ order, to }) => {
      if (to !== 'confirmed' && to !== 'closed') throw new Error('an order can only be confirmed or closed')
      return { order: await callForOrder('settle', { order, to }) }
    },
  }

  return { calls, handlers }
}
