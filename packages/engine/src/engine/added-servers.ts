import type { AccountStore } from '../accounts'
import { startMcpAuthChild, withoutAppSecrets } from '../agents'
import { runProcess } from '../process'
import type { ProjectStore } from '../projects'
import type { SessionManager } from '../sessions'
import { McpLogin, toolServerMethods } from '../tool-servers'
import type { EngineCore } from './engine-core'
import type { EngineWorld } from './engine-world'

/** How long the Claude program may take to change its configuration. */
const CHANGE_MS = 60_000

interface AddedServersDeps {
  core: EngineCore
  world: EngineWorld
  projects: ProjectStore
  accounts: AccountStore
  assistant: SessionManager['zun']
  /** The Claude program; fails while there is none. */
  claudePath(): string
}

/** The tool servers that the person adds to the Claude program. */
export const createAddedServers = ({ core, world, claudePath, ...deps }: AddedServersDeps) => {
  const stopping = new AbortController()
  const login = new McpLogin({
    clock: core.clock,
    start: (cwd, accountDir) => startMcpAuthChild({ cwd, accountDir }, { claudePath: claudePath() }),
    openUrl: world.openUrl,
  })
  return {
    methods: toolServerMethods({
      ...core,
      ...deps,
      login,
      configFile: world.userClaudeJson,
      ownAccountDir: world.userConfigDir,
      runClaude: (args, cwd) =>
        runProcess(claudePath(), args, {
          cwd,
          env: withoutAppSecrets(process.env),
          timeout: CHANGE_MS,
          signal: stopping.signal,
        }),
    }),
    stop(): Promise<void> {
      stopping.abort()
      return login.stop()
    },
  }
}
