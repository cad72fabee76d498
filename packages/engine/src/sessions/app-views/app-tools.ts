/*
 * Finds out which tools the running agent's servers offer, which of them have a view, and who may
 * call them. The list is kept on the session together with the child's `gen`, so a list from an
 * earlier child is not used. Callers look tools up by full name.
 */
import { fields, text, texts } from '@pelmoria/contract'
import { answerInTime } from '../answer-in-time'
import { fullToolName } from '../child/tool-name'
import type { ToolMap, ToolUi } from '../state/app-tools'
import type { SessionState } from '../state/session-state'

const CACHE_MS = 60_000
const CALLERS: readonly string[] = ['model', 'app']

/** The tools of the live child. The cached list is fetched again when it is old or lacks the wanted tool. */
export const toolMap = async (session: SessionState, want?: string): Promise<ToolMap | null> => {
  // `gen` is read before the wait and compared after it, because the child may be replaced
  // meanwhile and its answer must not be stored for the new one.
  const { child, gen, deps } = session
  if (!child?.mcpTools) return null
  const cached = session.appTools?.gen === gen ? session.appTools : null
  const isFresh = cached && deps.clock.now() - cached.at < CACHE_MS
  if (isFresh && (want === undefined || cached.map.has(want))) return cached.map

  const servers = await answerInTime(deps.clock, child.mcpTools())
  if (session.gen !== gen) return null
  // Without an answer in time, an outdated list from the same child still serves.
  if (!servers) return cached?.map ?? null
  const tools = servers
    .filter(({ status }) => status === 'connected')
    .flatMap(({ server, tools }) => tools.map(({ name, meta }) => toolUi(server, name, meta)))
  const map = new Map(tools.map((tool) => [fullToolName(tool.server, tool.name), tool]))
  session.appTools = { gen, at: deps.clock.now(), map }
  return map
}

const toolUi = (server: string, name: string, meta: object | null): ToolUi => {
  const { ui, 'ui/resourceUri': flat } = fields(meta)
  // The nested address wins over the flat key.
  const { resourceUri = flat, visibility } = fields(ui)
  const uri = text(resourceUri)
  // Unknown callers are dropped; if none remain, both may call.
  const callers = texts(visibility).filter((caller) => CALLERS.includes(caller))
  return {
    server,
    name,
    resourceUri: uri?.startsWith('ui://') ? uri : null,
    visibility: callers.length > 0 ? callers : [...CALLERS],
  }
}
