import type { GatewayGrant } from '../gateway-grant'
import type { Launch } from '../launch'
import { mergeEnv } from '../merge-env'
import type { GeminiLaunch } from '../providers/gemini-launch'
import { RpcError, type RpcProgram } from '../rpc'
import type { Environment } from '../search-path'

/** A name that no server has. If no name were allowed, the program would start all of the person's own servers. */
const NO_MCP_SERVER = 'pelmoria-no-mcp-server'

/** The program's error code for a request that needs a login. */
export const SIGNED_OUT = -32000

/** What we tell the program about ourselves: it has to read and write files and run commands itself. */
export const ACP_CLIENT = {
  protocolVersion: 1,
  clientCapabilities: { fs: { readTextFile: false, writeTextFile: false }, terminal: false },
}

/**
 * The program (0.59 to 0.72) empties "core.sshCommand" for its commands, and then git finds no ssh. This shell function
 * runs the person's own ssh command. The program inserts options after the first word, so that word is ":", which
 * ignores them.
 */
const GIT_SSH = `: ; f() { eval "$(GIT_CONFIG_COUNT=0 git config --global --includes core.sshCommand || echo '"\${GIT_SSH:-ssh}"') \\"\\$@\\""; }; f`

/** The arguments after those of the launch. The program starts only the named tool servers. */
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

/** The environment of all Gemini programs that the engine starts. */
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
      // The person's own settings may start the team network's tool server too. This tells that server that the
      // application delivers its messages.
      PELMORIA_NETWORK_HOST_DELIVERY: '1',
      // Otherwise the program starts itself a second time with a larger heap, which doubles its start time.
      GEMINI_CLI_NO_RELAUNCH: 'true',
      // The commands run in a hidden terminal, where ssh would wait forever for a passphrase or a confirmation.
      SSH_ASKPASS_REQUIRE: 'force',
      // Otherwise the program would open a login page in the browser, and the login would fail when the program is
      // ended. See `rejectOnLoginRequest`.
      NO_BROWSER: 'true',
    },
    launch.env ?? {},
  )

/**
 * Rejects when the program (0.59 to 0.72) asks for a Google login instead of answering. This happens when its settings
 * choose that login, and it was never completed or has expired.
 */
export const rejectOnLoginRequest = (program: Pick<RpcProgram, 'onText'>): Promise<never> =>
  new Promise((_, reject) => {
    program.onText((line) => {
      if (/visit the following URL to authorize/.test(line)) reject(new RpcError(SIGNED_OUT, 'login wanted'))
    })
  })

/** The conversation's tool servers in the program's format. */
export const acpGatewayServers = (gateway: GatewayGrant | null | undefined): object[] =>
  (gateway?.servers ?? []).map(({ name, url }) => ({
    type: 'http',
    name,
    url,
    headers: [{ name: 'Authorization', value: `Bearer ${gateway?.token}` }],
  }))
