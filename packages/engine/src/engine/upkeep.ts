/*
 * Builds the objects that look after outside programs and ties them to the engine's clock, log and
 * events. One Programs instance is shared by the harness, the setup, the GitHub access and the
 * automatic upkeep, so stopping it affects them all. The Claude path is passed on as a function,
 * because it can fail while there is no program and must not keep the engine from being built.
 * Callers get the method handlers, the agent options and a stop that ends the shared parts in
 * order.
 */
import path from 'node:path'
import type { Outcome, ProjectView } from '@pelmoria/contract'
import type { AccountStore } from '../accounts'
import type { AgentChildOptions } from '../agents'
import { type ApprovalSettings, classify, type SecretPaths } from '../approvals'
import { AutoUpkeep, checkRunners, Harness, harnessMethods, Programs } from '../harness'
import type { ProjectStore } from '../projects'
import type { Session } from '../sessions'
import { Gh, GithubRemotes, githubMethods, ownLoginWorks, Setup, setupMethods } from '../setup'
import type { EngineCore } from './engine-core'
import type { EngineWorld } from './engine-world'

interface UpkeepDeps {
  core: EngineCore
  world: EngineWorld
  dataDir: string
  projects: ProjectStore
  accounts: AccountStore
  approvalSettings: ApprovalSettings
  secrets: SecretPaths
  /** The Claude program; fails while there is none. */
  claudePath(): string
}

interface UpkeepMethodDeps {
  addProject(dir: string): Promise<ProjectView>
  saveGeminiKey(key: string): Promise<Outcome>
  clearGeminiKey(): Promise<Outcome>
}

/** The outside programs that the agents lean on: installed, kept current and signed in to. */
export const createUpkeep = ({
  core,
  world,
  dataDir,
  projects,
  accounts,
  approvalSettings,
  secrets,
  claudePath,
}: UpkeepDeps) => {
  const { clock, emit } = core
  const { sites } = world
  // Puts null in the second place of core.log, so the classes below can log with a kind and a
  // detail alone.
  const log = (kind: string, detail: object) => core.log(kind, null, detail)
  const programs = new Programs()
  // The named options follow the spreads on purpose: the two-argument log has to replace the one
  // that comes with core.
  const harness = new Harness({
    ...core,
    ...world,
    programs,
    log,
    changed: () => emit({ type: 'harness.changed' }),
    checksDir: path.join(dataDir, 'checks'),
  })
  const setup = new Setup({
    programs,
    sites,
    log,
    claude: claudePath,
    // One stored account is enough. The own login is tried just when there is none, and since the
    // function is async, a failing claudePath rejects its promise instead of throwing into the
    // caller.
    loggedIn: async () =>
      accounts.rows().length > 0 || ownLoginWorks(programs, claudePath(), world.userConfigDir),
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
    claude: claudePath,
    codexLaunch() {
      const launch = world.codexLaunch()
      // A string is not something that can be launched, so it is passed on as null.
      return typeof launch === 'string' ? null : launch
    },
    projects: () => projects.list(),
  })

  const runsUnasked = ({ kind, cwd, checkout }: Session, command: string): boolean => {
    if (kind === 'check') return false
    // Read for every command, so a change of rules or mode applies to an agent that is already
    // running. A decision other than auto counts as no.
    const [rules, mode] = [approvalSettings.rules(), approvalSettings.mode()]
    const context = { cwd, kind, checkout, rules, mode, secrets }
    return classify('Bash', { command }, context).decision === 'auto'
  }

  // Nobody waits for this. Without the catch, a failure would become an unhandled rejection.
  const readClaudeVersion = (): void => {
    harness.readClaudeVersion(claudePath).catch(() => {}) // There is none, and the first agent will say so.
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

    // A function, because adding projects and saving keys come from the caller and are not known
    // when the upkeep is created.
    methods: ({ addProject, saveGeminiKey, clearGeminiKey }: UpkeepMethodDeps) => ({
      ...harnessMethods({ harness, claude: claudePath, projects, emit, saveGeminiKey, clearGeminiKey }),
      ...setupMethods(setup, (tool) => {
        // The version read is started but not awaited, so the event below can go out before the
        // new version is known.
        if (tool === 'claude') readClaudeVersion()
        emit({ type: 'harness.changed' })
      }),
      ...githubMethods({
        gh,
        projects,
        addProject,
        projectsFolder: path.join(world.zunDir, 'projects'),
        emit,
        log: core.log,
      }),
    }),

    readClaudeVersion,

    auto,

    stop(): void {
      // Stopped before the programs, since the automatic upkeep uses them.
      auto.stop()
      programs.stop()
    },
  }
}
