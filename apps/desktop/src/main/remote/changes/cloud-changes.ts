import { ROOM_TABLES, type RoomTable } from '@pelmoria/contract'
import { Listeners } from '@pelmoria/engine/basics'
import { type Change, type ChangeStreamOptions, openChangeStream } from './change-stream'

const ROOMS_CHECK_MS = 5 * 60_000
const JOBS_RECENT_MS = 10 * 60_000
const LINGER_MS = 60_000

interface CloudChangesOptions
  extends Pick<ChangeStreamOptions, 'url' | 'token' | 'refresh' | 'signedIn' | 'fetch' | 'onUpdateRequired'> {
  /** Resolves with the number of rooms that the person is in. */
  roomCount(): Promise<number>
  open?: typeof openChangeStream
}

export const cloudChanges = (options: CloudChangesOptions): CloudChanges => new CloudChanges(options)

/** Keeps the change stream open while somebody needs it, and notifies team rooms and PC jobs of changes. */
export class CloudChanges {
  private stream: { stop(): void } | undefined
  private stopped = false
  private focused = false
  private inRooms = false
  /** True while team rooms have a live connection of their own. They do not need the stream then. */
  private roomsAreLive = false
  /**
   * Incremented by each query for the number of rooms and by a sign-out, so that an older query's answer is ignored.
   */
  private latestCountId = 0
  private recountTimer: NodeJS.Timeout | undefined
  private closeTimer: NodeJS.Timeout | undefined
  /** Runs while the latest job is recent, which keeps the connection open. */
  private recentJobsTimer: NodeJS.Timeout | undefined
  private readonly roomListeners = new Listeners<[table: RoomTable, roomId: string | null]>()
  private readonly jobListeners = new Listeners()
  readonly onRooms = this.roomListeners.add
  readonly onJobs = this.jobListeners.add

  constructor(private readonly options: CloudChangesOptions) {}

  get open(): boolean {
    return this.stream !== undefined
  }

  /** Call this when the sign-in or the registration has changed. */
  refresh(): void {
    if (this.isActive) void this.countRooms()
    else this.clearState()
    this.openOrClose()
  }

  /** Call this when the main window gets or loses the focus. */
  screen(on: boolean): void {
    this.focused = on
    this.openOrClose()
  }

  /**
   * Call this when a job was sent or claimed. The stream then stays open for some minutes, to report how the job goes
   * on.
   */
  jobsActive(): void {
    if (this.stopped) return
    clearTimeout(this.recentJobsTimer)
    this.recentJobsTimer = setTimeout(() => {
      this.recentJobsTimer = undefined
      this.openOrClose()
    }, JOBS_RECENT_MS + 1).unref()
    this.openOrClose()
  }

  /** Call this with the number of rooms that the person is in, whenever a response tells it. */
  roomsSeen(count: number): void {
    this.inRooms = count > 0
    this.openOrClose()
  }

  /**
   * Call this when the rooms' own live connection opens or closes. While it is open, the rooms do not need the change
   * stream.
   */
  roomsLive(on: boolean): void {
    if (on === this.roomsAreLive) return
    this.roomsAreLive = on
    if (!on && this.isActive) void this.countRooms()
    this.openOrClose()
  }

  /** Closes the stream for good. */
  stop(): void {
    this.stopped = true
    this.refresh()
  }

  private get isActive(): boolean {
    return !this.stopped && this.options.signedIn()
  }

  private get isStreamNeeded(): boolean {
    return (
      this.isActive &&
      ((this.inRooms && !this.roomsAreLive) || this.focused || this.recentJobsTimer !== undefined)
    )
  }

  private clearState(): void {
    this.latestCountId++
    this.inRooms = false
    clearTimeout(this.recountTimer)
    clearTimeout(this.recentJobsTimer)
    this.recentJobsTimer = undefined
  }

  /** Finds out whether the person is in any room. Only then do the rooms need the stream. */
  private async countRooms(): Promise<void> {
    clearTimeout(this.recountTimer)
    const countId = ++this.latestCountId
    // If this fails, the previous result stays.
    const count = this.roomsAreLive ? undefined : await this.options.roomCount().catch(() => undefined)
    if (countId !== this.latestCountId) return
    if (count !== undefined) this.inRooms = count > 0
    this.openOrClose()
    if (this.isActive) this.recountTimer = setTimeout(() => this.refresh(), ROOMS_CHECK_MS).unref()
  }

  /**
   * Opens the stream when it is needed. One that is no longer needed closes after a minute, or at once after a
   * sign-out.
   */
  private openOrClose(): void {
    if (this.isStreamNeeded) {
      this.cancelClosing()
      this.stream ??= this.openStream()
    } else if (!this.isActive) {
      this.close()
    } else if (this.stream) {
      this.closeTimer ??= setTimeout(() => this.close(), LINGER_MS).unref()
    }
  }

  private openStream() {
    const { open = openChangeStream, roomCount: _, ...connection } = this.options
    return open({
      ...connection,
      onChange: (change) => this.handleChange(change),
      onResync: () => {
        this.notifyRooms('ai_requests', null)
        this.notifyRooms('messages', null)
        this.jobListeners.emit()
      },
      onEnd: () => this.close(),
    })
  }

  private close(): void {
    this.cancelClosing()
    this.stream?.stop()
    this.stream = undefined
  }

  private cancelClosing(): void {
    clearTimeout(this.closeTimer)
    this.closeTimer = undefined
  }

  private handleChange({ t, room_id }: Change): void {
    if (t === 'pc_jobs') this.jobListeners.emit()
    const table = ROOM_TABLES.find((name) => name === t)
    if (table) this.notifyRooms(table, room_id)
  }

  /** Does nothing while the rooms have a live connection of their own, which reports the changes. */
  private notifyRooms(table: RoomTable, roomId: string | null): void {
    if (!this.roomsAreLive) this.roomListeners.emit(table, roomId)
  }
}
