import {
  type EngineClient,
  FILES_PER_MESSAGE,
  type FileInput,
  IMAGES_PER_MESSAGE,
  type ImageInput,
  MESSAGE_IMAGES_MAX_BASE64,
  type MessageAttachments,
  UPLOAD_MAX_BYTES,
} from '@pelmoria/contract'
import {
  type Frame,
  fit,
  framesNote,
  isSendableImage,
  isVideo,
  toFileInput,
  toImageInput,
  UploadCancelled,
  UploadUnsupported,
  uploadFile,
  type Video,
  videoFrames,
} from '../../attachments'
import { Listeners } from '../../kit'
import { UI } from '../../texts'
import { attachedNames } from '../../unsaved'

/** A file that is uploaded to the PC before its message is sent. */
export interface Upload {
  key: number
  name: string
  size: number
  sent: number
  /** Known once the upload is complete. */
  id?: string
}

/** The attachments of a message. */
export interface Attached {
  images: readonly ImageInput[]
  files: readonly FileInput[]
  uploads: readonly Upload[]
}

interface State extends Attached {
  /** How many batches of files are being read. */
  pending: number
  error: string | null
}

/** Uploads files to the PC, and deletes uploads there. */
interface UploadHost {
  upload(file: File, progress: (sent: number) => void, stopped: () => boolean): Promise<string>
  dropUpload(id: string): void
}

type Outcome = 'ok' | 'failed' | 'unsupported'

const NOTHING: State = { images: [], files: [], uploads: [], pending: 0, error: null }
const FRAMES_PER_CLIP = 6
const readers = { toImageInput, toFileInput, videoFrames }

/**
 * Too large to travel inside a message as base64. Images are made smaller and videos become frames, so they always fit.
 */
const isBig = (file: File) =>
  !isSendableImage(file) && !isVideo(file) && (file.size * 4) / 3 > MESSAGE_IMAGES_MAX_BASE64

/** The attachments of the message that is being written. */
export class Attachments {
  #state = NOTHING
  readonly #listeners = new Listeners()
  #frames = new WeakMap<ImageInput, Frame>()
  #lastKey = 0
  /** Uploads that the person removed while they ran. */
  #cancelled = new Set<number>()
  #noUploads = false
  /** The attachments of messages that were sent but may not have arrived. */
  readonly #unconfirmed = new Set<Attached>()

  constructor(
    private readonly host: UploadHost,
    private readonly read: typeof readers = readers,
  ) {}

  subscribe = (changed: () => void) => {
    this.#noUploads = false // The PC may have been updated since the message box was last open.
    return this.#listeners.subscribe(changed)
  }

  snapshot = () => this.#state

  setError(error: string | null): void {
    this.#set({ error })
  }

  /** The video that a picture was taken from, and the time in it. */
  frameOf = (image: ImageInput) => this.#frames.get(image)

  add = async (files: readonly File[]): Promise<void> => {
    if (files.length === 0) return
    this.#set({ error: null })
    for (const file of files.filter(isBig)) this.#addBig(file)
    const rest = files.filter((file) => !isBig(file))
    if (rest.length === 0) return
    this.#set({ pending: this.#state.pending + 1 })
    try {
      await this.#readAll(rest)
    } finally {
      this.#set({ pending: this.#state.pending - 1 })
    }
  }

  removeImage(image: ImageInput): void {
    this.#set({ images: this.#state.images.filter((one) => one !== image) })
  }

  removeFile(file: FileInput): void {
    this.#set({ files: this.#state.files.filter((one) => one !== file) })
  }

  removeUpload({ key, id }: Upload): void {
    if (id === undefined) this.#cancelled.add(key)
    else this.host.dropUpload(id)
    this.#removeRow(key)
  }

  /** Stops the running uploads, and deletes the finished ones. */
  dropUploads(): void {
    for (const upload of this.#state.uploads) this.removeUpload(upload)
  }

  /** Whether everything is read and uploaded. */
  get ready(): boolean {
    const { pending, uploads } = this.#state
    return pending === 0 && uploads.every(({ id }) => id !== undefined)
  }

  /** Returns the attachments and empties the list. The note tells the agent which pictures come from a video. */
  take(): Attached & { note: string } {
    const { images, files, uploads } = this.#state
    const note = framesNote(images, this.frameOf, (upload) => uploads.some(({ key }) => key === upload))
    const taken = { images, files, uploads, note }
    this.#unconfirmed.add(taken)
    this.#set({ ...NOTHING, pending: this.#state.pending })
    return taken
  }

  confirmSent(taken: Attached): void {
    this.#unconfirmed.delete(taken)
    this.#set({}) // notifies the listeners, since "unsent" has changed
  }

  /** The attachments that would be lost if the page were closed now. */
  get unsent(): readonly Attached[] {
    return [...this.#unconfirmed, this.#state]
  }

  /** Puts back the attachments of a message that could not be sent, before those added since. */
  restore(taken: Attached): void {
    this.#unconfirmed.delete(taken)
    const { images, files, uploads } = taken
    const now = this.#state
    this.#set({
      images: [...images, ...now.images],
      files: [...files, ...now.files],
      uploads: [...uploads, ...now.uploads],
    })
  }

  #set(change: Partial<State>): void {
    this.#state = { ...this.#state, ...change }
    this.#listeners.notify()
  }

  get #freeFileSlots(): number {
    return FILES_PER_MESSAGE - this.#state.files.length - this.#state.uploads.length
  }

  #canUpload(file: File): boolean {
    return !this.#noUploads && file.size <= UPLOAD_MAX_BYTES
  }

  async #addBig(file: File): Promise<void> {
    if (file.size > UPLOAD_MAX_BYTES) this.#set({ error: UI.uploadTooBig })
    else if (!this.#canUpload(file)) this.#set({ error: UI.fileTooBig })
    else if (this.#freeFileSlots <= 0) this.#set({ error: UI.fileTooMany(FILES_PER_MESSAGE) })
    else if ((await this.#startUpload(file).outcome) === 'unsupported') this.#set({ error: UI.fileTooBig })
  }

  async #readAll(batch: readonly File[]): Promise<void> {
    const pictures = batch.filter(isSendableImage)
    const clips = batch.filter(isVideo)
    const others = batch.filter((file) => !isSendableImage(file) && !isVideo(file))
    const imageRoom = IMAGES_PER_MESSAGE - this.#state.images.length - pictures.length
    const framesEach = Math.min(FRAMES_PER_CLIP, Math.max(1, Math.floor(imageRoom / clips.length)))
    const tooManyClips = clips.filter((clip) => this.#canUpload(clip)).length > this.#freeFileSlots

    const [images, frames, files] = await Promise.all([
      Promise.allSettled(pictures.map(this.read.toImageInput)),
      Promise.allSettled(clips.map((clip) => this.#readClip(clip, framesEach))),
      Promise.allSettled(others.map(this.read.toFileInput)),
    ])
    const now = this.#state
    const { error, ...fitting } = fit(
      {
        images: [...now.images, ...fulfilledValues(images), ...fulfilledValues(frames).flat()],
        files: [...now.files, ...fulfilledValues(files)],
      },
      now.uploads.length,
    )
    this.#set(fitting)
    const problem =
      // Report too many clips first: the error for unreadable ones asks the person to film again, which would not help
      // then.
      (tooManyClips && UI.fileTooMany(FILES_PER_MESSAGE)) ||
      error ||
      (someFailed(files) && UI.fileRead) ||
      (someFailed(frames) && UI.videoRead) ||
      (someFailed(images) && UI.imageRead)
    if (problem) this.#set({ error: problem })
  }

  /**
   * Reads some frames of a clip for the agent to see. If possible the whole clip is uploaded too, since it has the
   * sound.
   */
  async #readClip(file: File, frames: number): Promise<ImageInput[]> {
    const upload = this.#canUpload(file) && this.#freeFileSlots > 0 ? this.#startUpload(file) : null
    try {
      const { images, times, duration } = await this.read.videoFrames(file, frames)
      const video: Video = { name: file.name, duration, upload: upload?.key }
      for (const [index, image] of images.entries()) {
        this.#frames.set(image, { video, at: times[index] ?? 0 })
      }
      return images
    } catch (error) {
      if ((await upload?.outcome) === 'ok') return []
      throw error
    }
  }

  #startUpload(file: File): { key: number; outcome: Promise<Outcome> } {
    const key = ++this.#lastKey
    const row = { key, name: file.name || 'file', size: file.size, sent: 0 }
    this.#set({ uploads: [...this.#state.uploads, row] })
    return { key, outcome: this.#upload(file, key) }
  }

  async #upload(file: File, key: number): Promise<Outcome> {
    try {
      const id = await this.host.upload(
        file,
        (sent) => this.#changeRow(key, { sent }),
        () => this.#cancelled.has(key),
      )
      if (this.#cancelled.has(key)) {
        this.host.dropUpload(id)
        return 'failed'
      }
      this.#changeRow(key, { sent: file.size, id })
      return 'ok'
    } catch (error) {
      this.#removeRow(key)
      if (error instanceof UploadUnsupported) {
        this.#noUploads = true
        return 'unsupported'
      }
      if (!(error instanceof UploadCancelled)) {
        // A DOMException means that the file was moved or changed meanwhile. Its message is English and is not shown.
        const why = error instanceof Error && !(error instanceof DOMException) ? error.message : ''
        this.#set({ error: why ? UI.uploadFailedWhy(why) : UI.uploadFailed })
      }
      return 'failed'
    }
  }

  #changeRow(key: number, change: Partial<Upload>): void {
    this.#set({ uploads: this.#state.uploads.map((row) => (row.key === key ? { ...row, ...change } : row)) })
  }

  #removeRow(key: number): void {
    this.#set({ uploads: this.#state.uploads.filter((row) => row.key !== key) })
  }
}

const fulfilledValues = <Value>(results: PromiseSettledResult<Value>[]): Value[] =>
  results.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []))

const someFailed = (results: PromiseSettledResult<unknown>[]) =>
  results.some(({ status }) => status === 'rejected')

/** The attachments in the form that the engine expects. */
export const toMessageAttachments = ({ images, files, uploads }: Attached): MessageAttachments => ({
  ...(images.length > 0 && { images: [...images] }),
  ...(files.length > 0 && { files: [...files] }),
  ...(uploads.length > 0 && { uploads: uploads.flatMap(({ id }) => id ?? []) }),
})

const attachmentsByDraft = new Map<string, Attachments>()

/** The attachments of a conversation's unsent message. Unlike its text, they are lost when the page reloads. */
export const attachmentsOf = (draftKey: string, client: EngineClient): Attachments => {
  const known = attachmentsByDraft.get(draftKey)
  if (known) return known
  const fresh = new Attachments({
    upload: (file, progress, stopped) => uploadFile(client, file, progress, stopped),
    // If this fails, the upload is deleted after a day.
    dropUpload: (id) => void client.call('upload.abort', { id }).catch(() => {}),
  })
  fresh.setError(attachedNames.missing(draftKey))
  fresh.subscribe(() => {
    const { unsent } = fresh
    const files = unsent.flatMap((one) => [...one.uploads, ...one.files])
    attachedNames.keep(draftKey, files, unsent.flatMap(({ images }) => images).length)
  })
  attachmentsByDraft.set(draftKey, fresh)
  return fresh
}

export const discardAttachmentsOf = (draftKey: string): void => {
  attachmentsByDraft.get(draftKey)?.dropUploads()
  attachmentsByDraft.delete(draftKey)
}
