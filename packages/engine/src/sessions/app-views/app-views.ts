import { type AppCard, type AppView, fields, isRecord } from '@pelmoria/contract'
import type { AgentEvent, AgentHandle } from '../../agents'
import { bounded, TimedOut } from '../../core'
import { fullToolName } from '../child/tool-name'
import { guarded } from '../guarded'
import type { ToolMap } from '../state/app-tools'
import type { SessionState } from '../state/session-state'
import { post } from '../turns/posting'
import { toolMap } from './app-tools'
import { APPS_HOST_COPY } from './texts'
import { viewOf } from './view-of'

const READ_MS = 15_000
const RESULT_MAX = 200_000

const showsViews = ({ kind }: SessionState): boolean => kind === 'zun' || kind === 'project'

/** Posts the result of a tool that has a view; the chat shows it in that view. */
export const showAppView = async (
  session: SessionState,
  { tool, input, result, isError }: Extract<AgentEvent, { kind: 'mcp-result' }>,
): Promise<void> => {
  if (!showsViews(session)) return
  const ui = (await toolMap(session, tool))?.get(tool)
  if (!ui?.resourceUri || !ui.visibility.includes('model')) return
  const { server, name, resourceUri } = ui
  const app: AppCard = {
    server,
    tool: name,
    resourceUri,
    title: `${server} · ${name}`,
    input: fields(input),
    result: JSON.stringify(result).length > RESULT_MAX ? { content: [] } : toolResult(result),
    ...(isError && { isError }),
  }
  guarded(session, 'mcp-result', () => {
    post(session, 'assistant', app.title, { kind: 'app', app })
    session.log('app.view', { server, tool: name })
  })
}

export const readAppResource = async (
  session: SessionState,
  server: string,
  uri: string,
): Promise<AppView> => {
  if (!showsViews(session)) throw new Error(APPS_HOST_COPY.noView)
  if (!uri.startsWith('ui://')) throw new Error(APPS_HOST_COPY.notUi)
  const { child, tools } = await childWithTools(session)
  if (!child.readResource) throw new Error(APPS_HOST_COPY.unsupported)
  if (![...tools.values()].some((tool) => tool.server === server)) throw new Error(APPS_HOST_COPY.noView)
  const answer = await bounded(child.readResource(server, uri), { ms: READ_MS }).catch((error) => {
    throw error instanceof TimedOut ? new Error(APPS_HOST_COPY.slow) : error
  })
  return viewOf(answer, uri)
}

/** Calls a tool of a view's own server. The call needs the same consent as one by the agent. */
export const callAppTool = async (
  session: SessionState,
  server: string,
  tool: string,
  args: unknown,
): Promise<object> => {
  if (!showsViews(session)) throw new Error(APPS_HOST_COPY.notForView)
  const name = fullToolName(server, tool)
  const { child, tools } = await childWithTools(session, name)
  if (!child.callTool) throw new Error(APPS_HOST_COPY.unsupported)
  const ui = tools.get(name)
  if (ui?.server !== server || !ui.visibility.includes('app')) throw new Error(APPS_HOST_COPY.notForView)

  const input = fields(args)
  const decision = await session.check.decideFor(name, input)
  if (!decision.allow) throw new Error(decision.message)
  // The child may have been replaced while the person decided. The call is only for the one that served the view.
  if (session.child !== child) throw new Error(APPS_HOST_COPY.resting)
  session.log('app.call', { server, tool })
  return toolResult(await child.callTool(name, fields(decision.input ?? input)))
}

const childWithTools = async (
  session: SessionState,
  want?: string,
): Promise<{ child: AgentHandle; tools: ToolMap }> => {
  const tools = await toolMap(session, want)
  const { child } = session
  if (!child) throw new Error(APPS_HOST_COPY.resting)
  if (!tools) throw new Error(APPS_HOST_COPY.unsupported)
  return { child, tools }
}

/** With structured content, the agent program returns `content` as a string; views expect an array of blocks. */
const toolResult = (result: unknown): object => {
  if (!isRecord(result)) return { content: [] }
  const { content } = result
  return typeof content === 'string' ? { ...result, content: [{ type: 'text', text: content }] } : result
}
