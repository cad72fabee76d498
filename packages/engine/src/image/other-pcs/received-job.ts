import { isOneOf } from '@pelmoria/contract'
import { type Clock, Stopped } from '../../core'
import type { RunHandle } from '../run/run-options'
import { PC_JOB_END, type PcJobRow, type PcJobServer } from './pc-job-server'
import { pause, retry } from './transfer'

const WATCH_MS = 5000

/** Another PC's job while this PC works on it. */
export class ReceivedJob {
  private readonly cancelled = new AbortController()
  private readonly quitting = new AbortController()
  private run: RunHandle | undefined

  constructor(
    readonly row: PcJobRow,
    private readonly server: PcJobServer,
    private readonly clock: Clock,
  ) {}

  get id(): string {
    return this.row.id
  }

  /** Aborted when the sender cancels the job. */
  get signal(): AbortSignal {
    return this.cancelled.signal
  }

  /** Repeats a failed call of the cloud a few times, unless the job is cancelled or the application quits. */
  retry<T>(call: () => Promise<T>): Promise<T> {
    const signal = AbortSignal.any([this.signal, this.quitting.signal])
    return retry(call, { clock: this.clock, signal })
  }

  /** Polls whether the sender still wants the job. Returns the function that stops polling. */
  watch(): () => void {
    const polling = new AbortController()
    const waiting = { clock: this.clock, signal: polling.signal }
    const poll = async () => {
      for (;;) {
        await pause(WATCH_MS, waiting)
        if (polling.signal.aborted) return
        const stillWanted = await this.stillWanted().catch(() => true) // unknown: the next poll asks again
        if (!stillWanted) return this.cancelled.abort()
      }
    }
    void poll()
    return () => polling.abort()
  }

  /** Connects the job's run, so that it is cancelled together with the job. */
  attachRun(run: RunHandle): void {
    this.run = run
    this.signal.addEventListener('abort', run.cancel, { once: true })
  }

  /** The application quits. A run is cancelled and its sender told; any other work is dropped. */
  quit(): void {
    this.quitting.abort()
    if (this.run) this.run.cancel()
    else this.cancelled.abort(new Stopped('the application quits'))
  }

  /** Only this PC's own answer makes a job "done", so that status is no cancellation. */
  private async stillWanted(): Promise<boolean> {
    const [state] = await this.server.status([this.id])
    return state !== undefined && (state.status === 'done' || !isOneOf(PC_JOB_END, state.status))
  }
}
