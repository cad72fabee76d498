import type { FlowRun } from '@pelmoria/contract'
import type { RunHandle } from '../run/run-options'

export interface LiveRun {
  /** The conversation that gets the run's events. */
  sessionKey: string
  /** The conversation's folder. */
  cwd: string
  /** The latest record. */
  view: FlowRun
  handle: RunHandle
}

/** The runs that have not ended. */
export class LiveRuns {
  private readonly runs = new Map<string, LiveRun>()

  get size(): number {
    return this.runs.size
  }

  add(run: LiveRun): void {
    this.runs.set(run.view.id, run)
  }

  remove(id: string): void {
    this.runs.delete(id)
  }

  /** Moves a conversation's runs to its successor. */
  handOver(from: string, to: string): void {
    for (const run of this.runs.values()) if (run.sessionKey === from) run.sessionKey = to
  }

  get(cwd: string, id: string): LiveRun | undefined {
    const run = this.runs.get(id)
    return run?.cwd === cwd ? run : undefined
  }

  all(): LiveRun[] {
    return [...this.runs.values()]
  }

  /** The records of a folder's runs, newest first. */
  inFolder(cwd: string): FlowRun[] {
    return this.all()
      .filter((run) => run.cwd === cwd)
      .map(({ view }) => view)
      .reverse()
  }
}
