import { type LiveLine, type LiveState, MEETING_SAMPLE_RATE } from '@pelmoria/contract'
import { errorText } from '../../core'
import { resampleToRate } from '../resample'
import { createSpeechSegmenter, type SpeechPiece } from '../stt/speech-segmenter'
import type { FromLiveWorker, LiveWorker } from './live-worker'

const BATCH_GAP_SEC = 0.2
const MAX_BATCH_SEC = 25
/** More waiting pieces than this are dropped, the oldest first, so that the transcript keeps up with the speech. */
const MAX_WAITING = 4

export interface LaneDeps {
  /** Absent where live transcription cannot run at all. */
  startWorker?(): LiveWorker
  modelReady(): Promise<boolean>
  stateChanged(state: LiveState): void
  heard(line: LiveLine, state: LiveState): void
  /** Called when the recording and its transcription have both ended. */
  finished(): void
  log(kind: string, detail: object): void
}

/** The live transcription of one recording. The worker gets one batch of speech at a time. */
export class LiveLane {
  private current: LiveState = 'off'
  private readonly segmenter = createSpeechSegmenter()
  private heardSec = 0
  private worker: LiveWorker | null = null
  private waiting: SpeechPiece[] = []
  private inFlight: { id: number; start: number; end: number } | null = null
  private seq = 0
  private ending = false
  private skipped = 0

  constructor(private readonly deps: LaneDeps) {}

  get state(): LiveState {
    return this.current
  }

  /** Never rejects: failures become states. */
  async begin(): Promise<void> {
    const { startWorker, modelReady } = this.deps
    if (!startWorker) return this.setState('unavailable')
    const ready = await modelReady().catch(() => false)
    if (this.ending) return
    if (!ready) return this.setState('models')
    try {
      this.worker = startWorker()
      this.worker.onMessage((message) => this.receive(message))
      this.setState('live')
    } catch (error) {
      this.fail(errorText(error))
    }
  }

  push(samples: Float32Array, sampleRate: number): void {
    if (this.ending || !this.worker) return
    const heard = resampleToRate(samples, sampleRate, MEETING_SAMPLE_RATE)
    this.heardSec += heard.length / MEETING_SAMPLE_RATE
    this.enqueue(this.segmenter.push(heard))
  }

  /** Ends the recording's input. Queued speech is still transcribed. */
  end(): void {
    if (this.ending) return
    this.ending = true
    if (this.worker) this.enqueue([this.segmenter.flush() ?? []].flat())
    else this.deps.finished()
  }

  /** Ends the transcription at once. Resolves when the worker's child process has ended. */
  async abort(): Promise<void> {
    const { worker } = this
    this.ending = true
    if (worker) this.close(worker)
    await worker?.exited
  }

  private setState(state: LiveState): void {
    if (state === this.current) return
    this.current = state
    this.deps.stateChanged(state)
  }

  private enqueue(pieces: SpeechPiece[]): void {
    this.waiting.push(...pieces)
    const dropped = this.waiting.splice(0, Math.max(0, this.waiting.length - MAX_WAITING)).length
    this.skipped += dropped
    if (dropped > 0) this.setState('behind')
    this.sendNextBatch()
  }

  private sendNextBatch(): void {
    const { worker } = this
    if (this.inFlight || !worker) return
    const batch = takeBatch(this.waiting)
    const [first, last] = [batch[0], batch.at(-1)]
    if (first && last) {
      this.inFlight = { id: ++this.seq, start: first.start, end: last.end }
      worker.post({ type: 'decode', id: this.seq, samples: joined(batch), offsetSec: first.start })
    } else if (this.ending) {
      this.close(worker)
      this.setState('off')
    }
  }

  private receive(message: FromLiveWorker): void {
    const batch = this.inFlight
    if (message.type === 'error' && message.id === null) this.fail(message.error)
    if (message.id !== batch?.id) return
    this.inFlight = null
    if (message.type === 'error') this.deps.log('meeting.live.error', { error: message.error })
    const text = message.type === 'decoded' && message.text.trim()
    if (text)
      this.deps.heard({ start: hundredths(batch.start), end: hundredths(batch.end), text }, this.current)
    this.sendNextBatch()
  }

  /**
   * Ends the transcription after a failure. This object stays until the recording ends, so that pages that open later
   * see the state.
   */
  private fail(error: string): void {
    this.deps.log('meeting.live.error', { error })
    this.release()
    if (this.ending) this.deps.finished()
    this.setState('unavailable')
  }

  private close(worker: LiveWorker): void {
    worker.post({ type: 'close' })
    this.release()
    this.deps.finished()
    this.deps.log('meeting.live', {
      heardSec: Math.round(this.heardSec),
      skipped: this.skipped,
      state: this.current,
    })
  }

  private release(): void {
    this.worker = null
    this.waiting = []
    this.inFlight = null
  }
}

const hundredths = (seconds: number): number => Math.round(seconds * 100) / 100

/** Removes the first piece and as many of the next ones as fit into one batch. */
const takeBatch = (waiting: SpeechPiece[]): SpeechPiece[] => {
  let seconds = 0
  const tooMany = waiting.findIndex(({ start, end }, index) => {
    seconds += end - start
    return index > 0 && seconds > MAX_BATCH_SEC
  })
  return waiting.splice(0, tooMany < 0 ? waiting.length : tooMany)
}

/** Joins the pieces with a short silence between them. */
const joined = (pieces: SpeechPiece[]): Float32Array => {
  const gap = Math.round(BATCH_GAP_SEC * MEETING_SAMPLE_RATE)
  const all = new Float32Array(pieces.reduce((sum, { samples }) => sum + samples.length + gap, -gap))
  let at = 0
  for (const { samples } of pieces) {
    all.set(samples, at)
    at += samples.length + gap
  }
  return all
}
