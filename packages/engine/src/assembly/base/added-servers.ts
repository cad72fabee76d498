/*
 * Runs the Claude program for the person's tool servers, either for one command or as a child that
 * handles a login. The factory builds both runners, lets the world replace either of them, and
 * returns an area whose methods use whichever was chosen. Stopping the area ends both kinds of
 * work.
 */
import { startMcpAuthChild, withoutAppSecrets } from '../../agents'
import type { Area } from '../../area'
import type { Core } from '../../core'
import { runProcess } from '../../process'
import type { SessionManager } from '../../sessions'
import { McpLogin, toolServerMethods } from '../../tool-servers'
import type { BaseNeeds } from './base-needs'
import type { Claude } from './claude'

/** How long the Claude program may take to change its configuration. */
const CHANGE_MS = 60_000

interface AddedServerNeeds extends BaseNeeds {
  claude: Claude
  sessions: Pick<SessionManager, 'zun'>
}

/** The tool servers that the person has added to the Claude program. */
export const createAddedServers = (core: Core, { world, stores, claude, sessions }: AddedServerNeeds) => {
  // One signal serves each command started by `runClaude`. It cannot be reset: after `stop`, a
  // later command would receive a signal that is already aborted.
  const stopping = new AbortController()
  const runClaude = (args: string[], cwd: string) =>
    runProcess(claude.path(), args, {
      cwd,
      env: withoutAppSecrets(process.env),
      timeout: CHANGE_MS,
      signal: stopping.signal,
    })
  const startAuth = (cwd: string, accountDir: string) =>
    startMcpAuthChild(
      { cwd, accountDir },
      {
        claudePath: claude.path(),
        claudeVersion: stores.harness.claudeVersion,
        emptyFolder: stores.folderTrust.emptyFolder,
      },
    )
  const login = new McpLogin({
    clock: core.clock,
    start: world.startMcpAuth ?? startAuth,
    openUrl: world.openUrl,
  })
  return {
    methods: [
      toolServerMethods({
        ...core,
        projects: stores.projects,
        accounts: stores.accounts,
        assistant: sessions.zun,
        login,
        configFile: world.userClaudeJson,
        runClaude: world.mcpCli ?? runClaude,
      }),
    ],
    stop(): Promise<void> {
      // The abort comes first, so commands do not run on while the login is stopping. The returned
      // promise waits for the login only.
      stopping.abort()
      return login.stop()
    },
  } satisfies Area
}
