import path from 'node:path'
import type { ModData, ModDataKind, ModInfo } from '@pelmoria/contract'
import type { GitState } from '../../checks'
import type { Clock } from '../../core'
import type { Conversation } from '../../sessions'
import { readProjectFile } from './project-file'
import { readChecks } from './read-checks'

const MAX_TURNS = 20
const GIT_CACHE_MS = 3000
const MINUTE_MS = 60_000

export interface DataSourceDeps {
  clock: Clock
  checksDir: string
  gitState(folder: string): Promise<GitState | null>
  usageOf(accountId: string): Promise<number | null>
}

type Sources = { [Kind in ModDataKind]: () => ModData[Kind] | Promise<ModData[Kind]> }

/** The data about a conversation that mods can request. */
export class ModDataSources {
  private readonly gitRuns = new Map<string, { at: number; state: Promise<GitState | null> }>()

  constructor(private readonly deps: DataSourceDeps) {}

  /**
   * Returns the data that the mod declares. Call it only for a mod that is switched on: its data kinds are then
   * approved.
   */
  async pickData(conversation: Conversation, { data, file }: ModInfo): Promise<ModData> {
    const sources = this.sourcesOf(conversation, file)
    return Object.fromEntries(await Promise.all(data.map(async (kind) => [kind, await sources[kind]()])))
  }

  private sourcesOf(conversation: Conversation, file: string | undefined): Sources {
    const { clock, checksDir, usageOf } = this.deps
    const { cwd, accountId } = conversation
    return {
      conversation: () => {
        const { title, phase, background = 0 } = conversation.view()
        return { title, working: phase !== 'idle', background }
      },
      turns: () =>
        conversation.latestTurns(MAX_TURNS).map(({ startedAt, endedAt, status, tools }) => ({
          startedAt,
          endedAt,
          ms: endedAt === null ? null : endedAt - startedAt,
          status,
          tools,
        })),
      files: () => conversation.createdFiles.map((one) => path.relative(cwd, one).split(path.sep).join('/')),
      checks: () => readChecks(checksDir, conversation.providerSessionId),
      git: () => this.git(cwd),
      usage: async () => ({ pct: accountId === null ? null : await usageOf(accountId) }),
      clock: () => ({ now: Math.floor(clock.now() / MINUTE_MS) * MINUTE_MS }),
      'project-file': () => (file === undefined ? undefined : readProjectFile(cwd, file)),
    }
  }

  /** Caches the result for a moment, so that requests at about the same time share one run of git. */
  private git(cwd: string): Promise<GitState | null> {
    const now = this.deps.clock.now()
    const last = this.gitRuns.get(cwd)
    if (last && Math.abs(now - last.at) < GIT_CACHE_MS) return last.state
    const state = this.deps.gitState(cwd)
    this.gitRuns.set(cwd, { at: now, state })
    return state
  }
}
