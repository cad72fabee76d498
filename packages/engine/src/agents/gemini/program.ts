import type { GatewayGrant } from '../gateway-grant'
import type { Launch } from '../launch'
import { mergeEnv } from '../merge-env'
import type { GeminiLaunch } from '../providers/gemini-launch'
import type { Environment } from '../search-path'

/** No server has this name. Without any allowed name the program would start all of the person's own servers. */
const NO_MCP_SERVER = 'pelmoria-no-mcp-server'

/** What the program is told about us. It reads and writes files and runs commands by itself. */
export const ACP_CLIENT = {
  protocolVersion: 1,
  clientCapabilities: { fs: { readTextFile: false, writeTextFile: false }, terminal: false },
}

/**
 * The program blanks "core.sshCommand" for its commands, and git then finds no ssh. This is the one that the person uses.
 * The program puts options of its own behind the first word, which must not mind them.
 */
const GIT_SSH = `: ; f() { eval "$(GIT_CONFIG_COUNT=0 git config --global --includes core.sshCommand || echo '"\${GIT_SSH:-ssh}"') \\"\\$@\\""; }; f`

/** What follows the launch's own arguments. Only the named tool servers are started. */
export const acpArgs = (kind: GeminiLaunch['kind'], serverNames: readonly string[]): string[] => {
  if (kind === 'agy') return ['acp', '--process-per-session']
  const names = serverNames.length > 0 ? serverNames : [NO_MCP_SERVER]
  return [
    '--acp',
    '--approval-mode',
    'default',
    ...names.flatMap((name) => ['--allowed-mcp-server-names', name]),
  ]
}

/** The environment of every program that speaks for Gemini. */
export const acpSpawnEnv = (
  launch: Launch,
  extra: Environment = {},
  platform = process.platform,
): Record<string, string> =>
  mergeEnv(
    platform,
    { GIT_SSH_COMMAND: GIT_SSH },
    process.env,
    extra,
    {
      // As for the team network's tool server, which the program may start from the person's own settings.
      PELMORIA_NETWORK_HOST_DELIVERY: '1',
      // It starts in half the time when it does not start itself a second time, for a larger heap.
      GEMINI_CLI_NO_RELAUNCH: 'true',
      // Its commands have a terminal that nobody sees. There ssh would wait for a passphrase or an answer about a host.
      SSH_ASKPASS_REQUIRE: 'force',
    },
    launch.env ?? {},
  )

/** The conversation's tool servers as the program is told of them. */
export const acpGatewayServers = (gateway: GatewayGrant | null | undefined): object[] =>
  (gateway?.servers ?? []).map(({ name, url }) => ({
    type: 'http',
    name,
    url,
    headers: [{ name: 'Authorization', value: `Bearer ${gateway?.token}` }],
  }))
