import type { GatewayGrant } from '../gateway-grant'
import type { Launch } from '../launch'
import { mergeEnv } from '../merge-env'
import type { GeminiLaunch } from '../providers/gemini-launch'
import { RpcError, type RpcProgram } from '../rpc'
import type { Environment } from '../search-path'

/** No server has this name. Without any allowed name the program would start all of the person's own servers. */
const NO_MCP_SERVER = 'pelmoria-no-mcp-server'

/** The program's code for a request that needs a login. */
export const SIGNED_OUT = -32000

/** What the program is told about us. It reads and writes files and runs commands by itself. */
export const ACP_CLIENT = {
  protocolVersion: 1,
  clientCapabilities: { fs: { readTextFile: false, writeTextFile: false }, terminal: false },
}

/**
 * The program (0.59 to 0.72) blanks "core.sshCommand" for its commands, and git then finds no ssh. This is the one that
 * the person uses. The program puts options of its own behind the first word, which must not mind them.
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
      // See `loginWanted`. A login that it waited for in the browser would end with it, before the person is through.
      NO_BROWSER: 'true',
    },
    launch.env ?? {},
  )

/**
 * Fails when the program (0.59 to 0.72) asks for a login with Google in place of its first answer: its settings choose
 * that, and the person never came to the end of it, or it has expired.
 */
export const loginWanted = (program: Pick<RpcProgram, 'onText'>): Promise<never> =>
  new Promise((_, reject) => {
    program.onText((line) => {
      if (/visit the following URL to authorize/.test(line)) reject(new RpcError(SIGNED_OUT, 'login wanted'))
    })
  })

/** The conversation's tool servers as the program is told of them. */
export const acpGatewayServers = (gateway: GatewayGrant | null | undefined): object[] =>
  (gateway?.servers ?? []).map(({ name, url }) => ({
    type: 'http',
    name,
    url,
    headers: [{ name: 'Authorization', value: `Bearer ${gateway?.token}` }],
  }))
