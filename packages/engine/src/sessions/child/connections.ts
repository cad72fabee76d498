import { CLAUDE_AI } from '@pelmoria/contract'
import { answerInTime } from '../answer-in-time'
import type { Connections } from '../state/connections'
import type { SessionState } from '../state/session-state'
import { fullToolName } from './tool-name'

/** How long tool servers may take to connect. Before that, the list of them may be incomplete. */
const CONNECTORS_SETTLE_MS = 30_000

/** Stores the tool servers that the child reports with every turn. `tools` has the tools of all of them. */
export const storeReportedServers = (
  session: SessionState,
  servers: { name: string; status: string }[],
  tools: string[] = [],
): void => {
  const isFirstReport = session.childState.run.initAt === null
  session.childState.markServersReported(session.deps.clock.now())
  storeServers(
    session,
    servers.map((server) => ({ ...server, tools: toolsOf(server.name, tools) })),
    hadTimeToConnect(session),
  )
  if (isFirstReport && session.kind === 'zun') emitConnections(session)
}

/** Notifies the pages now, and again when the servers have had time to connect. */
const emitConnections = (session: SessionState): void => {
  const { childState, deps, gen } = session
  deps.emit({ type: 'zun.connections' })
  const timer = deps.clock.setTimeout(async () => {
    childState.setConnectionsTimer(null)
    await liveConnections(session)
    if (session.gen === gen) deps.emit({ type: 'zun.connections' })
  }, CONNECTORS_SETTLE_MS)
  childState.setConnectionsTimer(timer)
}

const hadTimeToConnect = ({ childState: { run }, deps }: SessionState): boolean =>
  run.initAt === null || deps.clock.now() - run.initAt >= CONNECTORS_SETTLE_MS

const toolsOf = (server: string, tools: string[]): string[] => {
  const prefix = fullToolName(server, '')
  return tools.filter((tool) => tool.startsWith(prefix)).map((tool) => tool.slice(prefix.length))
}

/** Stores the list of tool servers, except an incomplete one (not `settled`) after a complete one of the same login. */
const storeServers = (session: SessionState, servers: Connections['servers'], settled: boolean): void => {
  const { connections, accountId, deps } = session
  if (connections?.settled && connections.accountId === accountId && !settled) return
  session.connections = { servers, accountId, at: deps.clock.now(), settled }
}

/** Asks the child for its tool servers. Without an answer, returns the last known ones. */
export const liveConnections = async (session: SessionState): Promise<Connections | null> => {
  const { child, deps } = session
  const servers = await answerInTime(deps.clock, child?.mcpStatus?.())
  if (servers && session.child === child) {
    // Claude lists the servers of the person's own account last, so the list is complete once it has one.
    const complete = servers.some(({ name }) => name.startsWith(CLAUDE_AI))
    storeServers(session, servers, complete || hadTimeToConnect(session))
  }
  return session.connections
}

/** Asks the child to connect to a tool server again. Waits a few seconds at most, and ignores a failure. */
export const reconnectMcp = async ({ child, deps }: SessionState, server: string): Promise<void> => {
  await answerInTime(deps.clock, child?.reconnectMcp?.(server))
}
