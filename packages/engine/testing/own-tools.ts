/*
 * Gathers the tool declarations of the engine's own servers into one registry while the module
 * loads, so that tests can look tools up without building an engine. Servers whose tools come from
 * a function get minimal arguments, such as an empty `FoundItems`. `undeclaredTools` compares this
 * registry with the tools that a connected client reports. Tests that share the loaded module also
 * share the registry.
 */
import { homedir } from 'node:os'
import { isDeepStrictEqual } from 'node:util'
import { OwnTools } from '../src/approvals'
import { BROWSER_TOOLS } from '../src/browser/declared-tools'
import { automationTools } from '../src/checks/automations/declared-tools'
import { COORDINATOR_SERVER } from '../src/coordinator/tools'
import { DESKTOP_SERVER } from '../src/desktop/declared-tools'
import { DISPATCH_SERVER } from '../src/dispatch/tools'
import { googleTools } from '../src/google/tools/declared-tools'
import { FoundItems } from '../src/google/tools/found-items'
import { IMAGE_SERVER } from '../src/image/tools/declared-tools'
import { NETWORK_TOOLS } from '../src/network/declared-tools'
import { PROJECTS_SERVER } from '../src/projects'
import { answerTools, roomTools } from '../src/rooms/tools/declared-tools'
import { TAX_SERVER } from '../src/tax/declared-tools'
import { TERMINAL_SERVER } from '../src/terminal/tools'
import { MODES_SERVER, type OwnServer, UI_SERVER } from '../src/tool-servers'
import { VAULT_SERVER } from '../src/vault/tools/vault-server'
import type { connectTo } from './tool-client'

/**
 * Both room servers get this object, in which no file counts as secret.
 */
const files = { home: homedir(), isSecret: () => false }

const SERVERS: OwnServer[] = [
  ...[COORDINATOR_SERVER, DESKTOP_SERVER, DISPATCH_SERVER, IMAGE_SERVER, MODES_SERVER, PROJECTS_SERVER],
  ...[TAX_SERVER, TERMINAL_SERVER, UI_SERVER, VAULT_SERVER],
  { name: 'google', tools: googleTools(new FoundItems()) },
  { name: 'pelmoria-automations', tools: automationTools(() => null) },
  { name: 'pelmoria-browser', tools: BROWSER_TOOLS },
  { name: 'pelmoria-network', tools: NETWORK_TOOLS },
  { name: 'pelmoria-rooms', tools: roomTools(files) },
  { name: 'pelmoria-room-answer', tools: answerTools(files) },
]

/** The declared tools of all areas, for tests without an engine. */
export const ownTools = new OwnTools()
// Runs on import, so the registry is full before an importer's first lookup.
for (const { name, tools } of SERVERS) ownTools.add(name, tools)

/** A server's tools that no area has declared. They would always need an approval. */
export const undeclaredTools = async (server: string, client: Awaited<ReturnType<typeof connectTo>>) => {
  // The client must be connected to the server named in `server`, because that name becomes part
  // of each lookup.
  const { tools } = await client.listTools()
  // Tool `x` of server `google` is looked up as `mcp__google__x`, with empty input. The answer
  // must equal this object exactly, so a rule with any further or different field counts as
  // declared.
  const isMissing = (name: string) =>
    isDeepStrictEqual(ownTools.find(`mcp__${server}__${name}`, {}), { unasked: 'never' })
  return tools.map(({ name }) => name).filter(isMissing)
}
