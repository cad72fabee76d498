import { existsSync } from 'node:fs'
import path from 'node:path'
import type { HarnessStatus, ProjectLessons } from '@pelmoria/contract'
import { type AgentChildOptions, gitBashPath, type Launch, toolDirs } from '../agents'
import { type Clock, isAway, isReachable, type Settings } from '../core'
import { LIB, openLessonCount } from '../lessons'
import { type AutoInstallDeps, ensureGitBash, ensureUv } from './auto-installs'
import { FailedInstalls } from './failed-installs'
import { GeminiApi } from './gemini-api'
import { Graphify } from './graphify'
import { latestCodexOnNpm } from './latest-codex'
import { npmRegistry } from './npm-registry'
import type { Programs } from './programs'
import { type ProjectFolder, ProjectGraphs } from './project-graphs'
import type { Sites } from './sites'
import { TerminalPlugin } from './terminal-plugin'
import { updateClaude } from './update-claude'
import { updateCodex } from './update-codex'
import type { FindClaude } from './upkeep-deps'

export interface HarnessDeps {
  settings: Settings
  clock: Clock
  programs: Programs
  log(kind: string, detail: object): void
  changed(): void
  sites: Sites
  /** The package registry to ask for the newest Codex version. Default: that of the person's npm. */
  npmRegistry?: string
  /** The folder of the system's own plug-in for the Claude program, if it was shipped. */
  harnessDir?: string
  /** The plug-in writes the results of its checks here. */
  checksDir: string
  platform?: NodeJS.Platform
  gitBash?(): string | null
}

/** Manages the system's own plug-in for the Claude program, and the tools that it and the agents use. */
export class Harness {
  /** As last read from the program. */
  claudeVersion: string | null = null
  readonly graphify: Graphify
  readonly graphs: ProjectGraphs
  readonly terminal: TerminalPlugin
  readonly gemini: GeminiApi
  private readonly upkeep: AutoInstallDeps

  constructor(private readonly deps: HarnessDeps) {
    const { programs, settings, clock, log, sites, platform = process.platform, gitBash = gitBashPath } = deps
    this.upkeep = {
      programs,
      failures: new FailedInstalls(settings, clock),
      log,
      changed: () => {
        if (!programs.stopped.aborted) deps.changed()
      },
      platform,
      uvSite: sites.uv,
      gitBash: () => (platform === 'win32' ? gitBash() : null),
    }
    this.graphify = new Graphify({
      ...this.upkeep,
      building: () => this.graphs.building.size > 0,
      ensureUv: (force) => ensureUv(this.upkeep, force),
    })
    this.graphs = new ProjectGraphs({
      ...this.upkeep,
      clock,
      mayBuild: () => this.enabled && !this.graphify.upgrading,
    })
    this.terminal = new TerminalPlugin({ ...this.upkeep, folders: () => this })
    this.gemini = new GeminiApi(this.upkeep)
  }

  get enabled(): boolean {
    return this.deps.settings.get('harness_enabled') !== '0'
  }

  /** Whether agents write down lessons in a project. */
  get experience(): boolean {
    return this.deps.settings.get('harness_experience') !== '0'
  }

  setEnabled(on: boolean): void {
    this.deps.settings.set('harness_enabled', on ? '1' : '0')
    this.deps.log('harness.enabled', { on })
  }

  setExperience(on: boolean): void {
    this.deps.settings.set('harness_experience', on ? '1' : '0')
    this.deps.log('harness.experience', { on })
  }

  /** The plug-in's folder, or null when there is no plug-in. */
  get dir(): string | null {
    return folderWith(this.deps.harnessDir, '.claude-plugin/plugin.json')
  }

  /** The folder from which the Claude program can install the plug-in, or null. */
  get marketplace(): string | null {
    return this.dir && folderWith(path.resolve(this.dir, '../..'), '.claude-plugin/marketplace.json')
  }

  /**
   * The plug-in and environment of a Claude agent. `runners` are the package managers whose checks it may run unasked.
   */
  childOptions(runners: readonly string[]): Pick<AgentChildOptions, 'plugins' | 'extraPath' | 'env'> {
    const { dir } = this
    if (!this.enabled || dir === null) return {}
    const extraPath = toolDirs()
    const gitBash = this.upkeep.gitBash()
    return {
      plugins: [{ type: 'local', path: dir }],
      ...(extraPath.length > 0 && { extraPath }),
      env: {
        PELMORIA_CHECK_RUN: runners.join(' ') || 'none',
        PELMORIA_CHECKS_DIR: this.deps.checksDir,
        ...(!this.experience && { PELMORIA_EXPERIENCE: 'off' }),
        ...(gitBash && { CLAUDE_CODE_GIT_BASH_PATH: gitBash }),
      },
    }
  }

  async readClaudeVersion(claude: FindClaude): Promise<void> {
    const { version } = await this.deps.programs.tool(claude())
    if (version) this.claudeVersion = version
  }

  /** Installs missing tools when the application starts, and updates graphify, the graphs, the plug-in and Claude. */
  async keepCurrent(claude: FindClaude, projects: readonly ProjectFolder[]): Promise<void> {
    const { log } = this.deps
    if (this.enabled) {
      await ensureGitBash(this.upkeep)
      await ensureUv(this.upkeep, false)
      if ((await this.graphify.updateGraphify()) === 'absent') await this.graphify.autoInstallGraphify()
    }
    const absent = claudePathOrNull(claude) && (await this.terminal.refreshTerminal(claude)) === 'absent'
    if (absent && this.enabled && this.marketplace !== null) {
      const { ok } = await this.terminal.installTerminal(claude)
      log('harness.autoInstall', { tool: 'terminal-plugin', ok })
    }
    this.graphs.refreshGraphs(projects)
    await this.updateClaude(claude)
  }

  async updateClaude(claude: FindClaude) {
    const { result, version } = await updateClaude(this.upkeep, claudePathOrNull(claude))
    if (version) this.claudeVersion = version
    return result
  }

  updateCodex(launch: Launch | null) {
    const latestCodex = async () =>
      latestCodexOnNpm(this.deps.npmRegistry || (await npmRegistry(this.deps.programs)))
    return updateCodex({ ...this.upkeep, latestCodex }, launch)
  }

  async status(projects: readonly ProjectFolder[]): Promise<HarnessStatus> {
    const { programs } = this.deps
    const [uv, graphify, codex, gemini, key] = await Promise.all([
      programs.tool('uv'),
      programs.tool('graphify'),
      programs.tool('codex'),
      programs.tool('gemini-api'),
      this.gemini.geminiKey(),
    ])
    // Find out which drives do not answer, so that `isAway` knows them. Reading such a drive would block the engine.
    await Promise.all(projects.map(({ dir }) => isReachable(dir)))
    const present = projects.filter(({ dir }) => !isAway(dir) && existsSync(dir))
    return {
      enabled: this.enabled,
      experience: this.experience,
      dir: this.dir,
      uv,
      codex,
      graphify: { ...graphify, pinned: this.graphify.latest ?? graphify.version ?? '' },
      gemini: {
        ...gemini,
        keySet: key.keySet,
        keyEditable: true,
        ...(key.fromEnv && { keyFromEnv: true }),
      },
      graphs: present.map(({ id, dir }) => this.graphs.graphState(id, dir)),
      lessons: await Promise.all(present.filter(({ dir }) => existsSync(path.join(dir, LIB))).map(lessonsOf)),
    }
  }
}

const lessonsOf = async ({ id, dir }: ProjectFolder): Promise<ProjectLessons> => ({
  projectId: id,
  count: await openLessonCount(dir),
  dir: path.join(dir, LIB),
})

/** Returns the folder if it contains the file. */
const folderWith = (folder: string | undefined, file: string): string | null =>
  folder && existsSync(path.join(folder, file)) ? folder : null

const claudePathOrNull = (claude: FindClaude): string | null => {
  try {
    return claude()
  } catch {
    return null
  }
}
