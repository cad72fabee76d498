import { clientMessageId, type RoomFileEntry, type RoomImage } from '@pelmoria/contract'
import { desktopShell } from '../../boot/bridge'
import { PageStore } from '../../kit'
import { namesOf } from '../../unsaved'
import type { LiveClient, Sent } from '../client/engine-live'
import { type PutFile, putRoomFile } from '../client/put-room-file'
import { ROOM } from '../texts'

export const ACK_TIMEOUT_MS = 10_000

interface Draft {
  roomId: string
  body: string
  createdAt: string
  images?: RoomImage[]
  files?: { picked: File[]; metas: RoomFileEntry[]; progress?: number }
}

/** A message that the room had not confirmed when the page closed. */
export type Unsent = Pick<OutboxEntry, 'id' | 'roomId' | 'body' | 'createdAt'> & {
  /** The names of its files. The files themselves are lost with the page. */
  attached?: string[]
}

export interface OutboxEntry extends Draft {
  id: string
  state: 'pending' | 'failed'
  /** 1 for the first send, one more for each retry. 0 for a message of an earlier page. */
  try: number
}

type Sender = Pick<LiveClient, 'send' | 'fileUploads'>

/** The person's own messages until the room has confirmed them. Only a message's latest attempt changes its entry. */
export class Outbox extends PageStore<{ entries: ReadonlyMap<string, OutboxEntry> }> {
  private readonly attempts = new Map<string, number>()
  private readonly uploads = new Map<string, AbortController>()

  /** The time of the room's newest message. This PC's clock may be behind it. */
  newest = 0
  /**
   * Messages that an earlier page left unconfirmed, with their text back in the message box. If they have arrived after
   * all, `undo` removes that text.
   */
  restored?: { ids: string[]; undo: () => void }

  constructor(
    private readonly offline: () => boolean = () => !navigator.onLine,
    unsent: readonly Unsent[] = [],
  ) {
    super({ entries: new Map(unsent.map((text) => [text.id, { ...text, state: 'failed', try: 0 }])) })
  }

  /**
   * The messages to store for the next start. Of pictures and files only the names, since their contents would fill the
   * page's storage.
   */
  unsent = (): Unsent[] =>
    [...this.state.entries.values()].map(({ id, roomId, body, createdAt, images, files }) => {
      const attached = namesOf(files?.picked ?? [], images?.length ?? 0)
      return { id, roomId, body, createdAt, ...(attached.length > 0 && { attached }) }
    })

  /** Sends a message that has no files. */
  async sendDirect(live: Sender, roomId: string, body: string, images?: RoomImage[]): Promise<void> {
    const draft = { roomId, body, createdAt: this.now(), ...(images?.length ? { images } : {}) }
    const sent = await live.send(roomId, body, undefined, draft.images)
    void this.awaitConfirmation(sent, draft, this.nextAttempt(sent.id))
  }

  /** Resolves to whether the room confirmed the message in time. */
  sendFiles(live: Sender, roomId: string, body: string, picked: File[], put?: PutFile): Promise<boolean> {
    return this.upload(live, clientMessageId(), { roomId, body, createdAt: this.now() }, picked, put)
  }

  async retry(live: Sender, id: string): Promise<void> {
    const entry = this.state.entries.get(id)
    if (!entry) return
    if (entry.files) await this.upload(live, id, entry, entry.files.picked)
    else
      void this.awaitConfirmation(
        await live.send(entry.roomId, entry.body, id, entry.images),
        entry,
        this.nextAttempt(id),
      )
  }

  /** Removes a message and aborts its upload. Returns false if there is none with that id. */
  drop(id: string): boolean {
    const entry = this.state.entries.get(id)
    if (!entry) return false
    this.uploads.get(id)?.abort()
    this.remove(id, entry.try)
    return true
  }

  failPending = (): void => {
    for (const entry of this.state.entries.values())
      if (entry.state === 'pending') this.fail(entry.id, entry.try)
  }

  /** Never earlier than the room's newest message, so that a message being sent is shown below it. */
  private now(): string {
    return new Date(Math.max(Date.now(), this.newest)).toISOString()
  }

  /** Uploads the files, then sends the message. Resolves to whether it was delivered. */
  private async upload(live: Sender, id: string, draft: Draft, picked: File[], put = putRoomFile) {
    const attempt = this.nextAttempt(id)
    const uploads = new AbortController()
    this.uploads.set(id, uploads)
    let metas = picked.map(({ name, size, type }) => ({
      name,
      size,
      type: type || 'application/octet-stream',
      key: '',
    }))
    let percent = -1
    const report = (progress: number) => {
      if (uploads.signal.aborted || Math.floor(progress * 100) <= percent) return
      percent = Math.floor(progress * 100)
      desktopShell()?.updates?.sending() // delays a restart for an update
      this.putIfLatest({ ...draft, id, files: { picked, metas, progress }, state: 'pending', try: attempt })
    }
    report(0)
    try {
      const slots = await live.fileUploads(draft.roomId, id, metas)
      metas = slots.files
      const total = sum(picked.map(({ size }) => size))
      const done = picked.map(() => 0)
      await Promise.all(
        picked.map((file, index) => {
          const slot = slots.uploads[index]
          if (!slot) throw new Error(ROOM.filesOff)
          const onProgress = (share: number) => {
            done[index] = share * file.size
            report(total > 0 ? sum(done) / total : 1)
          }
          return put(slot, file, onProgress, uploads.signal)
        }),
      )
      report(1)
      const sent = await live.send(draft.roomId, draft.body, id, undefined, metas)
      return await this.awaitConfirmation(sent, { ...draft, files: { picked, metas } }, attempt)
    } catch (error) {
      uploads.abort()
      const delivered = (error as Error).message === 'message_exists'
      if (delivered) this.remove(id, attempt)
      else this.fail(id, attempt)
      return delivered
    }
  }

  /** Resolves to whether the confirmation came in time. A later one still removes the entry. */
  private awaitConfirmation({ id, acked }: Sent, draft: Draft, attempt: number): Promise<boolean> {
    this.putIfLatest({ ...draft, id, state: 'pending', try: attempt })
    return new Promise((resolve) => {
      const finish = (delivered: boolean) => {
        clearTimeout(timer)
        if (delivered) this.remove(id, attempt)
        else this.fail(id, attempt)
        resolve(delivered)
      }
      const timer = setTimeout(() => finish(false), this.offline() ? 0 : ACK_TIMEOUT_MS)
      acked.then(
        () => finish(true),
        () => finish(false),
      )
    })
  }

  private nextAttempt(id: string): number {
    const attempt = (this.attempts.get(id) ?? 0) + 1
    this.attempts.set(id, attempt)
    return attempt
  }

  private putIfLatest(entry: OutboxEntry): void {
    if (this.attempts.get(entry.id) === entry.try)
      this.set({ entries: new Map(this.state.entries).set(entry.id, entry) })
  }

  private fail(id: string, attempt: number): void {
    const entry = this.state.entries.get(id)
    if (entry?.try !== attempt) return
    this.putIfLatest({
      ...entry,
      state: 'failed',
      files: entry.files && { ...entry.files, progress: undefined },
    })
  }

  private remove(id: string, attempt: number): void {
    if (this.state.entries.get(id)?.try === attempt)
      this.set({ entries: new Map([...this.state.entries].filter(([other]) => other !== id)) })
  }
}

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)
