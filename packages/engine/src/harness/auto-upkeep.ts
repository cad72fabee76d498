/*
 * Runs the harness's upkeep once at start and then on timers until stopped. `start` launches a
 * full pass and a Codex update without waiting for either, then registers the repeats, whose stop
 * functions collect in one list that `stop` empties out by calling each. Updates go through
 * `attempt`, which turns an error into a log entry. Graphs have a second trigger besides their
 * timer: the end of a turn.
 */
import type { EngineEvent } from '@pelmoria/contract'
import type { Launch } from '../agents'
import { type Clock, repeat } from '../core'
import type { Harness } from './harness'
import type { Programs } from './programs'
import type { ProjectFolder } from './project-graphs'
import type { FindClaude } from './upkeep-deps'

const GRAPH_REFRESH_MS = 15 * 60_000
const UPDATE_MS = 6 * 3600_000

interface AutoUpkeepDeps {
  harness: Harness
  programs: Programs
  clock: Clock
  claude: FindClaude
  /** The command that starts Codex, or null if it is not installed. */
  codexLaunch(): Launch | null
  projects(): ProjectFolder[]
  log(kind: string, detail: object): void
}

/** Updates the tools and the projects' graphs automatically while the application runs. */
export class AutoUpkeep {
  private readonly stops: (() => void)[] = []

  constructor(private readonly deps: AutoUpkeepDeps) {}

  start(): void {
    const { harness, claude, codexLaunch, projects } = this.deps
    // Looks Codex up on each run, so one installed later is found by the next pass. `codexLaunch`
    // is called without its object and must not depend on `this`.
    const updateCodex = () => harness.updateCodex(codexLaunch())
    this.attempt(() => harness.keepCurrent(claude, projects()))
    this.attempt(updateCodex, 'codex')
    this.every(GRAPH_REFRESH_MS, () => this.refreshGraphs())
    // Reads `enabled` at each tick, so switching the harness off pauses these updates while the
    // timer keeps running.
    this.every(UPDATE_MS, () => this.attempt(() => harness.enabled && harness.graphify.updateGraphify()))
    this.every(UPDATE_MS, () => this.attempt(() => harness.updateClaude(claude), 'claude'))
    this.every(UPDATE_MS, () => this.attempt(updateCodex, 'codex'))
  }

  /**
   * An arrow property keeps `this` when the method is handed over as a listener.
   */
  readonly onEvent = ({ type }: EngineEvent): void => {
    if (type === 'turn.ended') this.refreshGraphs()
  }

  stop(): void {
    for (const stop of this.stops) stop()
  }

  private refreshGraphs(): void {
    this.deps.harness.graphs.refreshGraphs(this.deps.projects())
  }

  /**
   * Awaiting inside the `try` catches synchronous throws as well as rejections, so callers can
   * drop the promise.
   */
  private async attempt(work: () => unknown, tool?: string): Promise<void> {
    const { programs, log } = this.deps
    try {
      await work()
    } catch (error) {
      if (!programs.stopped.aborted) log('harness.autoUpdate.failed', { tool, error: String(error) })
    }
  }

  private every(ms: number, work: () => void): void {
    this.stops.push(repeat(this.deps.clock, ms, work))
  }
}
