import {
  type EngineClient,
  MAX_MEETING_SEC,
  type MeetingView,
  type ShellMeetingTab,
} from '@pelmoria/contract'
import { createDropSensor } from '../audio/drop-sensor'
import { type Capture, openMicrophoneCapture } from '../audio/microphone'
import { joinSamples, levelOf } from '../audio/samples'
import { openMeetTabAudio } from '../audio/tab-sound'
import { errorText, meetingErrorCode, RECONNECT_FAILED_TEXT, stoppedEarlyText } from '../error-texts'
import { isCapturing } from './derived'
import { noteMeetingOwner } from './owners'
import { createPieceSender } from './piece-sender'
import { discardMeeting, processMeeting, stopAndStore } from './processing'
import { recorderStore as store } from './store'

const FLUSH_SEC = 0.5
const RECONNECT_GAP_SEC = 0.5
const LEVEL_PUBLISH_MS = 100
/** A microphone that fails sooner than this after opening is not reopened at once. */
const STEADY_SEC = 1
/** The most sound that a paired device sends in one call. */
const MAX_DEVICE_PIECE_SEC = 10

const IDLE = { phase: 'idle', level: 0, meetingId: null } as const

export interface RecordingOptions {
  /** The page runs on a paired device. */
  device?: boolean
  projectId?: string
  /** Set when the sound of the Meet call is recorded too. */
  meetingTab?: ShellMeetingTab
}

/**
 * One recording made by this page, from its start until the engine has confirmed the stop. It survives the loss of a
 * microphone.
 */
export class CaptureRun {
  readonly #client: EngineClient
  readonly #options: RecordingOptions
  /** Empty until the engine has started the meeting. */
  #id = ''
  #send?: ReturnType<typeof createPieceSender>
  #capture?: Capture
  #reconnecting = false
  /** The value of `#capturedSec` when the microphone was opened. */
  #openedAtSec = 0
  /** The microphone was lost before the engine had started the meeting. */
  #lostEarly = false
  #dropSensor?: ReturnType<typeof createDropSensor>
  #pending: Float32Array[] = []
  #pendingSamples = 0
  #capturedSec = 0
  #levelAt = Number.NEGATIVE_INFINITY
  #unsent: { piece: Float32Array; rate: number }[] = []
  /** Resolves after all sends, including the handling of a failed one, so that a waiting stop sees the outcome. */
  #queue = Promise.resolve()
  #sendFailed = false
  #ended = false
  #unsubscribe?: () => void
  readonly #devices = new AbortController()

  constructor(client: EngineClient, options: RecordingOptions) {
    this.#client = client
    this.#options = options
  }

  /**
   * On the PC the meeting starts first, since that makes the system ask for microphone access. A paired device opens
   * its microphone first.
   */
  async start(): Promise<void> {
    const { device = false, projectId } = this.#options
    const client = this.#client
    try {
      if (device) await this.#open()
      const started = await client.call('meeting.start', {
        source: 'mic',
        live: true,
        ...(projectId && { projectId }),
      })
      this.#id = started.meetingId
      this.#send = createPieceSender(this.#id, client, device)
      noteMeetingOwner(this.#id, client)
      if (!device) await this.#open()
    } catch (error) {
      this.#end()
      if (this.#id) await discardMeeting(this.#id, client)
      throw error
    }
    this.#unsubscribe = client.onEvent((event) => {
      if (event.type === 'meeting.changed') this.#endedByEngine(event.meeting)
    })
    // Nobody watches the window during a meeting, so a lost microphone is replaced as soon as the devices change.
    const onChange = () => store.state().phase === 'lost' && this.reconnect()
    navigator.mediaDevices.addEventListener('devicechange', onChange, { signal: this.#devices.signal })
    store.patch({ phase: 'recording', meetingId: this.#id })
    if (this.#lostEarly) this.#onLost()
  }

  async reconnect(): Promise<void> {
    if (this.#reconnecting) return
    this.#reconnecting = true
    const capture = await this.#open().catch(() => undefined)
    this.#reconnecting = false
    if (this.#ended || store.state().phase !== 'lost') return this.#closeCapture()
    if (!capture) return store.patch({ captureError: RECONNECT_FAILED_TEXT })
    this.#enqueue(new Float32Array(Math.round(capture.sampleRate * RECONNECT_GAP_SEC)), capture.sampleRate)
    store.patch({ phase: 'recording', captureError: null })
  }

  async stop(): Promise<void> {
    // Set the phase first: at the length limit, `#flush` would otherwise call `stop` again.
    store.patch({ phase: 'asking', level: 0, captureError: null })
    this.#flush()
    this.#closeCapture()
    await this.#queue
    await this.confirmStop()
  }

  async confirmStop(numSpeakers?: number): Promise<void> {
    if (this.#ended) return
    store.patch({ phase: 'closing', captureError: null })
    try {
      await stopAndStore(this.#id, this.#client, numSpeakers)
    } catch (error) {
      // A meeting that was deleted at the PC while the connection was down can never be stopped.
      const gone = meetingErrorCode(error) === 'meeting_not_found'
      if (gone) this.#end()
      return store.patch({ ...(gone ? IDLE : { phase: 'asking' }), captureError: errorText(error) })
    }
    this.#end()
    store.patch(IDLE)
    processMeeting(this.#id, this.#client)
  }

  async #open(): Promise<Capture> {
    const { device, meetingTab } = this.#options
    const withTab = meetingTab && !device
    const extra = withTab ? await openMeetTabAudio(meetingTab) : null
    if (withTab) store.patch({ tabAudio: extra ? 'on' : 'missing' })
    this.#capture = await openMicrophoneCapture({
      extra,
      onSamples: (block, rate, at) => this.#onSamples(block, rate, at),
      onLost: () => this.#onLost(),
      onExtraEnded: () => store.patch({ tabAudio: 'lost' }),
    })
    this.#dropSensor = createDropSensor(this.#capture.sampleRate)
    this.#openedAtSec = this.#capturedSec
    return this.#capture
  }

  #onSamples(block: Float32Array, rate: number, at: number) {
    if (!this.#capture) return
    this.#pending.push(block)
    this.#pendingSamples += block.length
    if (!this.#id) return
    // `at` is the time of day, since the browser's own clock can stand still while the PC sleeps.
    if (this.#dropSensor?.feed(block.length, at)) this.#reportGap()
    const now = performance.now()
    if (now - this.#levelAt >= LEVEL_PUBLISH_MS && !document.hidden) {
      this.#levelAt = now
      store.patch({ level: levelOf(block) })
    }
    if (this.#pendingSamples >= rate * FLUSH_SEC) this.#flush()
  }

  #flush() {
    if (!this.#capture || this.#pendingSamples === 0) return
    const { sampleRate } = this.#capture
    const piece = joinSamples(this.#pending.splice(0))
    this.#pendingSamples = 0
    this.#capturedSec += piece.length / sampleRate
    store.patch({ capturedSec: this.#capturedSec })
    this.#enqueue(piece, sampleRate)
    if (this.#capturedSec < MAX_MEETING_SEC) return
    store.patch({ capped: true })
    if (store.state().phase === 'recording') void this.stop()
  }

  #enqueue(piece: Float32Array, rate: number) {
    this.#unsent.push({ piece, rate })
    this.#queue = this.#queue.then(async () => {
      const next = this.#takeUnsent()
      if (!next || this.#sendFailed || this.#ended) return
      await this.#send?.(next.piece, next.rate).catch((error) => this.#onSendFailed(error))
    })
  }

  /**
   * Takes the next piece to send. On a paired device it joins the queued pieces: sent one by one, they would fall ever
   * further behind on a slow connection.
   */
  #takeUnsent() {
    const [first] = this.#unsent
    if (!first || !this.#options.device) return this.#unsent.shift()
    const { rate } = first
    let left = rate * MAX_DEVICE_PIECE_SEC
    const end = this.#unsent.findIndex((one, index) => {
      left -= one.piece.length
      return index > 0 && (one.rate !== rate || left < 0)
    })
    const taken = this.#unsent.splice(0, end < 0 ? this.#unsent.length : end)
    return { piece: joinSamples(taken.map(({ piece }) => piece)), rate }
  }

  /** Called when the microphone is lost. Reopens it at once, unless it failed right after opening. */
  #onLost() {
    this.#lostEarly = !this.#id
    if (store.state().phase === 'recording') this.#flush()
    if (store.state().phase !== 'recording') return // the flush may have reached the length limit
    this.#closeCapture()
    store.patch({ phase: 'lost', level: 0 })
    this.#reportGap()
    if (this.#capturedSec - this.#openedAtSec >= STEADY_SEC) void this.reconnect()
  }

  #reportGap() {
    this.#client.call('meeting.noteCaptureGap', { id: this.#id }).catch(() => {}) // only adds a remark to the minutes
  }

  async #onSendFailed(error: unknown) {
    this.#sendFailed = true
    if (meetingErrorCode(error) === 'meeting_not_recording') {
      const listed = await this.#client.call('meeting.list', {}).catch(() => undefined)
      const record = listed?.meetings.find(({ id }) => id === this.#id)
      if (record && record.status !== 'recording') return this.#endedByEngine(record)
    }
    if (this.#ended) return
    this.#end()
    store.patch({ phase: 'closing', level: 0 })
    await stopAndStore(this.#id, this.#client).catch(() => {}) // `processLeftover` and `deleteRecording` try again
    store.setLeftover(this.#id, stoppedEarlyText(error))
    store.patch(IDLE)
  }

  #endedByEngine(record: MeetingView) {
    const { id, status, error, durationSec } = record
    if (id !== this.#id || status === 'recording' || this.#ended || !isCapturing(store.state())) return
    this.#end()
    store.upsertRecord(record)
    if (error) store.setLeftover(id, stoppedEarlyText(error))
    store.patch({ ...IDLE, capped: !error && durationSec >= MAX_MEETING_SEC - 1 })
    if (!error) processMeeting(id, this.#client)
  }

  #closeCapture() {
    this.#capture?.stop()
    this.#capture = undefined
  }

  #end() {
    this.#ended = true
    this.#closeCapture()
    this.#unsubscribe?.()
    this.#devices.abort()
  }
}
