import { startMcpAuthChild, withoutAppSecrets } from '../../agents'
import { runProcess } from '../../process'
import { McpLogin, toolServerMethods } from '../../tool-servers'
import type { EngineCore } from '../engine-core'
import type { Claude } from './claude'
import type { Logins } from './logins'
import type { Projects } from './projects'

/** How long the Claude program may take to change its configuration. */
const CHANGE_MS = 60_000

interface AddedServerNeeds {
  claude: Claude
  logins: Logins
  projects: Projects
}

/** The tool servers that the person adds to the Claude program. */
export const createAddedServers = (core: EngineCore, { claude, logins, projects }: AddedServerNeeds) => {
  const { world } = core
  const stopping = new AbortController()
  const login = new McpLogin({
    clock: core.clock,
    start: (cwd, accountDir) => startMcpAuthChild({ cwd, accountDir }, { claudePath: claude.path() }),
    openUrl: world.openUrl,
  })
  return {
    methods: [
      toolServerMethods({
        ...core,
        projects: projects.store,
        accounts: logins.accounts,
        assistant: core.sessions().zun,
        login,
        configFile: world.userClaudeJson,
        ownAccountDir: world.userConfigDir,
        runClaude: (args, cwd) =>
          runProcess(claude.path(), args, {
            cwd,
            env: withoutAppSecrets(process.env),
            timeout: CHANGE_MS,
            signal: stopping.signal,
          }),
      }),
    ],
    stop(): Promise<void> {
      stopping.abort()
      return login.stop()
    },
  }
}
