import {
  clientMessageId,
  ROOM_FILE_MAX,
  type RoomFileEntry,
  roomAiFilesBody,
  roomFileName,
  UNKNOWN_TYPE,
} from '@pelmoria/contract'
import { cut, errorText } from '../../core'
import { putFile, readSized, sendAndConfirm } from '../file-transfer'
import type { RoomLive } from '../room-live'
import type { RemovedRequests } from './removed-requests'
import type { OwedFiles, RequestRows, RoomAnswerFile } from './request-rows'
import { ROOM_COPY } from './texts'
import type { WorkerContext } from './worker-context'

const TRIES_MAX = 5
const NO_ANSWER = 'no_answer'

export type Attached = { ok: true; total: number } | { ok: false; why: string }

/** Sends the files that the AI attached to an answer, as a separate message after it. */
export class AnswerFiles {
  private readonly sending = new Set<string>()

  constructor(
    private readonly context: WorkerContext,
    private readonly rows: RequestRows,
    private readonly removed: RemovedRequests,
  ) {}

  attach(requestId: string, files: RoomAnswerFile[]): Attached {
    const before = this.rows.attached(requestId)
    if (!before) return { ok: false, why: ROOM_COPY.requestOver }
    const all = [...before, ...files].filter(
      ({ real }, index, list) => !list.slice(index + 1).some((later) => later.real === real),
    )
    if (all.length > ROOM_FILE_MAX) return { ok: false, why: ROOM_COPY.tooManyFiles(before.length) }
    this.rows.setAttached(requestId, all)
    this.context.log('room.files.attached', { requestId, files: all.length })
    return { ok: true, total: all.length }
  }

  /** Starts to send the unsent files of one request, or of all. Does not wait, since an upload may take minutes. */
  postOwed(only?: string): void {
    const { live } = this.context.server
    if (!live?.status().files) return
    for (const owed of this.rows.owedFiles()) {
      const { id } = owed
      if (this.sending.has(id) || (only && id !== only)) continue
      this.sending.add(id)
      void this.tryOnce(live, owed)
        .catch((error: unknown) => this.context.logFailure('room.files.failed', error, { requestId: id }))
        .finally(() => this.sending.delete(id))
    }
  }

  private async tryOnce(live: RoomLive, owed: OwedFiles): Promise<void> {
    const retry = owed.messageId !== null
    if (!retry) await this.dropChanged(owed)
    owed.messageId ??= clientMessageId(this.context.clock.now())
    owed.tries++
    this.rows.saveFiles(owed)
    const hadFiles = owed.files.length > 0
    try {
      await this.deliver(live, owed, owed.messageId, retry)
    } catch (error) {
      if (this.context.signal.aborted) return
      // Do not count this attempt: a file has changed since the approval, so from now on only a note that says so is
      // sent.
      if (hadFiles && owed.files.length === 0) this.rows.saveFiles({ ...owed, tries: --owed.tries })
      const { id, tries } = owed
      const said = errorText(error)
      this.context.log('room.files.failed', { requestId: id, tries, error: cut(said, 200) })
      if (tries >= TRIES_MAX) this.finish(id, 'dropped', said === NO_ANSWER ? NO_ANSWER : 'tries')
    }
  }

  private async dropChanged(owed: OwedFiles): Promise<void> {
    const kept: RoomAnswerFile[] = []
    for (const file of owed.files) {
      if (await this.approvedBytes(file)) kept.push(file)
      else owed.changed.push(file.name)
    }
    const changed = owed.files.length - kept.length
    if (changed > 0)
      this.context.log('room.files.changed', { requestId: owed.id, changed, kept: kept.length })
    owed.files = kept
  }

  /** Sends the files, with a note about those that have changed since their approval. */
  private async deliver(live: RoomLive, owed: OwedFiles, messageId: string, retry: boolean): Promise<void> {
    const { id, roomId } = owed
    const replyTo = owed.answerId ?? (await this.findAnswer(live, owed))
    const uploading = owed.files.length > 0 ? this.upload(live, owed, messageId) : undefined
    const files = await uploading?.catch(async (error: unknown) => {
      if (owed.tries >= TRIES_MAX) await this.reportFailure(live, owed, messageId, replyTo)
      throw error
    })
    if (files === 'exists') return this.finish(id, 'sent')
    if (!files && owed.changed.length === 0) return this.finish(id, 'dropped', 'empty')
    // An earlier attempt may have arrived although its confirmation was lost. With files, `upload` has checked that.
    if (!files && retry) {
      const recent = await this.context.wait(live.recent(roomId))
      if (recent.some((message) => message.id === messageId)) return this.finish(id, 'sent')
    }

    if (!(await this.isWanted(id))) return
    const body = roomAiFilesBody(owed.changed)
    const message = { roomId, id: messageId, body, files, replyTo, note: true } as const
    const ack = await sendAndConfirm(live, message, this.context)
    if (ack?.error !== null) throw new Error(`not_acked ${ack?.error ?? 'timeout'}`)
    this.finish(id, 'sent', owed.changed.length > 0 ? 'some_changed' : undefined)
  }

  /** Tells the room that the files will not come, since the answer and the approval card may say that they were posted. */
  private async reportFailure(
    live: RoomLive,
    { id, roomId, files }: OwedFiles,
    messageId: string,
    replyTo: string,
  ) {
    if (!(await this.isWanted(id))) return
    const body = ROOM_COPY.filesFailed(files.map(({ name }) => roomFileName(name)))
    await live.send(roomId, body, messageId, { replyTo, note: true })
  }

  /** Whether the request is still in its room. It may be deleted during an upload. */
  private async isWanted(requestId: string): Promise<boolean> {
    await this.removed.end()
    return this.rows.owesFiles(requestId)
  }

  /** Finds the answer's message when its id was lost with the server's response. */
  private async findAnswer(live: RoomLive, owed: OwedFiles): Promise<string> {
    const recent = await this.context.wait(live.recent(owed.roomId))
    const answer = recent.find(({ kind, meta }) => kind === 'ai' && meta?.requestId === owed.id)
    if (!answer) throw new Error(NO_ANSWER)
    owed.answerId = answer.id
    this.rows.saveFiles(owed)
    return answer.id
  }

  /** Returns undefined when a file has changed. Then no file is sent, since the upload slots are for the whole list. */
  private async upload(
    live: RoomLive,
    owed: OwedFiles,
    messageId: string,
  ): Promise<RoomFileEntry[] | 'exists' | undefined> {
    const { wait, signal } = this.context
    const asked = owed.files.map(({ name, size }) => ({ name, size, type: UNKNOWN_TYPE }))
    const slots = await wait(live.fileUploads(owed.roomId, messageId, asked)).catch((error: unknown) => {
      if (errorText(error).includes('message_exists')) return null
      throw error
    })
    if (!slots) return 'exists'

    for (const [index, file] of owed.files.entries()) {
      const bytes = await this.approvedBytes(file)
      if (!bytes) {
        owed.changed.push(...owed.files.splice(0).map(({ name }) => name))
        this.rows.saveFiles(owed)
        return undefined
      }
      const refusal = await putFile(slots.uploads[index], bytes, signal)
      if (refusal !== null) throw new Error(`upload_failed ${refusal}`)
    }
    return slots.files
  }

  /** Returns null when the file has changed since the caller approved it. */
  private async approvedBytes({ real, size, sha256 }: RoomAnswerFile): Promise<Blob | null> {
    const read = await this.context.wait(readSized(real, size).catch(() => null)) // A deleted file counts as changed.
    return read?.sha256 === sha256 ? read.bytes : null
  }

  private finish(requestId: string, state: 'sent' | 'dropped', why?: string): void {
    this.rows.finishFiles(requestId, state)
    this.context.log(`room.files.${state}`, { requestId, why })
  }
}
