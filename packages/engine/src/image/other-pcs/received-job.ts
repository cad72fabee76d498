import { isOneOf } from '@pelmoria/contract'
import { type Clock, Stopped } from '../../core'
import type { RunHandle } from '../run/run-options'
import { PC_JOB_END, type PcJobRow, type PcJobServer } from './pc-job-server'
import { again, pause } from './transfer'

const WATCH_MS = 5000

/** A job of another PC while this PC has it in hand. */
export class ReceivedJob {
  private readonly over = new AbortController()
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

  /** Fires when the job was called off, before or while it runs. */
  get signal(): AbortSignal {
    return this.over.signal
  }

  /** Calls the cloud, more than once if need be and there is time. */
  again<T>(call: () => Promise<T>): Promise<T> {
    const signal = AbortSignal.any([this.signal, this.quitting.signal])
    return again(call, { clock: this.clock, signal })
  }

  /** Notices that the sender has given up. Returns how to stop looking. */
  watch(): () => void {
    const looking = new AbortController()
    const waiting = { clock: this.clock, signal: looking.signal }
    const look = async () => {
      for (;;) {
        await pause(WATCH_MS, waiting)
        if (looking.signal.aborted) return
        const stillWanted = await this.stillWanted().catch(() => true) // asked again at the next look
        if (!stillWanted) return this.over.abort()
      }
    }
    void look()
    return () => looking.abort()
  }

  /** The run ends with the job. */
  runs(run: RunHandle): void {
    this.run = run
    this.signal.addEventListener('abort', run.cancel, { once: true })
  }

  /** The application quits: a run is cancelled, and its sender hears of it; anything else is dropped. */
  quit(): void {
    this.quitting.abort()
    if (this.run) this.run.cancel()
    else this.over.abort(new Stopped('the application quits'))
  }

  private async stillWanted(): Promise<boolean> {
    const [state] = await this.server.status([this.id])
    return state !== undefined && (state.status === 'done' || !isOneOf(PC_JOB_END, state.status))
  }
}
