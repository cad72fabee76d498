import path from 'node:path'
import type { AgentChildOptions } from '../../agents'
import { classify } from '../../approvals'
import { AutoUpkeep, checkRunners, Harness, harnessMethods, Programs } from '../../harness'
import type { Session } from '../../sessions'
import { Gh, GithubRemotes, githubMethods, ownLoginWorks, Setup, setupMethods } from '../../setup'
import type { EngineCore } from '../engine-core'
import type { Approvals } from './approvals'
import type { Claude } from './claude'
import type { Logins } from './logins'
import type { Projects } from './projects'
import type { Providers } from './providers'

interface UpkeepNeeds {
  approvals: Approvals
  claude: Claude
  logins: Logins
  projects: Projects
  providers(): Providers
}

export type Upkeep = ReturnType<typeof createUpkeep>

/** The outside programs that the agents lean on: installed, kept current and signed in to. */
export const createUpkeep = (
  core: EngineCore,
  { approvals, claude, logins, projects, providers }: UpkeepNeeds,
) => {
  const { clock, emit, world } = core
  const { sites } = world
  const log = (kind: string, detail: object) => core.log(kind, null, detail)
  const programs = new Programs()
  const harness = new Harness({
    ...core,
    ...world,
    programs,
    log,
    changed: () => emit({ type: 'harness.changed' }),
    checksDir: path.join(core.dataDir, 'checks'),
  })
  const setup = new Setup({
    programs,
    sites,
    log,
    claude: claude.path,
    loggedIn: async () =>
      logins.accounts.rows().length > 0 || ownLoginWorks(programs, claude.path(), world.userConfigDir),
  })
  const gh = new Gh({ programs, site: sites.github, openUrl: world.openUrl })
  const remotes = new GithubRemotes({
    clock,
    look: (folder) => gh.remote(folder),
    changed: () => emit({ type: 'project.changed' }),
  })
  const auto = new AutoUpkeep({
    harness,
    programs,
    clock,
    log,
    claude: claude.path,
    codexLaunch() {
      const launch = world.codexLaunch()
      return typeof launch === 'string' ? null : launch
    },
    projects: () => projects.store.list(),
  })

  const runsUnasked = ({ kind, cwd, checkout }: Session, command: string): boolean => {
    if (kind === 'check') return false
    const { settings, secrets } = approvals
    const context = { cwd, kind, checkout, rules: settings.rules(), mode: settings.mode(), secrets }
    return classify('Bash', { command }, context).decision === 'auto'
  }

  const readClaudeVersion = (): void => {
    harness.readClaudeVersion(claude.path).catch(() => {}) // There is none, and the first agent will say so.
  }

  return {
    harness,
    remoteOf: (folder: string) => remotes.remoteOf(folder),

    /** What a Claude agent gets of the application's own plug-in. */
    childOptions: (session: Session): Partial<AgentChildOptions> =>
      harness.childOptions(checkRunners((command) => runsUnasked(session, command))),

    /** Keeps the Gemini key for pictures, speech and opinions. */
    geminiKeychain: {
      save: (key: string) => harness.gemini.setGeminiKey(key),
      clear: () => harness.gemini.clearGeminiKey(),
    },

    methods: [
      harnessMethods({
        harness,
        claude: claude.path,
        projects: projects.store,
        emit,
        saveGeminiKey: (key) => providers().saveGeminiKey(key),
        clearGeminiKey: () => providers().clearGeminiKey(),
      }),
      setupMethods(setup, (tool) => {
        if (tool === 'claude') readClaudeVersion()
        emit({ type: 'harness.changed' })
      }),
      githubMethods({
        ...core,
        gh,
        projects: projects.store,
        addProject: projects.add,
        projectsFolder: path.join(world.zunDir, 'projects'),
      }),
    ],

    onEvent: world.harnessKeepCurrent ? auto.onEvent : undefined,

    start(): void {
      if (!world.startChild) readClaudeVersion()
      if (world.harnessKeepCurrent) auto.start()
    },

    stop(): void {
      auto.stop()
      programs.stop()
    },
  }
}
