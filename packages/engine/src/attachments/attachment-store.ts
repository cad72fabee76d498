/*
 * Keeps attachments as plain files without an index: a picture's type is its extension, a file's
 * name is the entry in its id's folder, and an upload's progress is the length of its data file.
 * No counters are held in memory, so an upload can go on after a restart. It passes from
 * `beginUpload` through chunks in order to `takeUploads`, which renames the data into the files
 * folder. Sweeping runs before each new upload is counted, so forgotten ones do not use up the
 * limit.
 */
import { randomUUID } from 'node:crypto'
import {
  appendFileSync,
  createReadStream,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join, sep } from 'node:path'
import {
  ATTACHMENT_COPY,
  extensionOf,
  type FileInput,
  type FileRef,
  IMAGE_TYPES,
  type ImageInput,
  type ImageRef,
  isUuid,
  joinedInJson,
  safeFileName,
  UPLOAD_MAX_BYTES,
} from '@pelmoria/contract'
import { type Clock, renameWithRetrySync } from '../core'

/** Larger files are opened only at the PC. */
const READ_MAX_BYTES = 100 * 1024 * 1024
/**
 * A multiple of 3, so a full piece becomes exactly 1,048,576 base64 characters with no bytes left
 * over for the next one.
 */
const READ_PIECE_BYTES = 768 * 1024
const MEDIA_TYPE_MAX = 200
/**
 * Counts base64 characters, not bytes: 3,000,000 of them carry at most 2,250,000 bytes.
 */
const CHUNK_MAX_BASE64 = 3_000_000
/**
 * Counts the entries in the uploads folder, so finished uploads that nobody has taken yet count as
 * well.
 */
const UPLOADS_MAX = 20
/** An upload that receives no bytes for this long is deleted. */
const UPLOAD_KEPT_MS = 24 * 60 * 60_000

export interface StoredFile {
  ref: FileRef
  path: string
}

/**
 * Stored as meta.json beside the data. `size` is what the page announced, and the chunks must add
 * up to exactly that.
 */
interface UploadMeta {
  name: string
  mediaType: string
  size: number
}

/**
 * Zero passes, so empty files can be uploaded. Fractions, NaN, negative numbers and anything above
 * 2^53 - 1 do not.
 */
const isSize = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0

const refuseIf = (wrong: boolean, why: string): void => {
  if (wrong) throw new Error(why)
}

/**
 * Stores what the person attaches to messages: pictures as ID.EXTENSION, files each in a folder of its own, and
 * unfinished uploads. Ids come from outside and are checked before they become part of a path.
 */
export class AttachmentStore {
  private readonly files: string
  private readonly uploads: string

  constructor(
    private readonly folder: string,
    private readonly clock: Clock,
  ) {
    this.files = join(folder, 'files')
    this.uploads = join(folder, 'uploads')
  }

  /**
   * The type survives only as the file's extension, which `findImage` later matches against the
   * known types. Flushing puts the bytes on disk before the id is handed out.
   */
  save({ mediaType, data }: ImageInput): ImageRef {
    const id = randomUUID()
    mkdirSync(this.folder, { recursive: true })
    writeFileSync(this.imagePath(id, mediaType), data, { encoding: 'base64', flush: true })
    return { id, mediaType }
  }

  /** Reads a picture. */
  read(id: unknown): ImageInput | null {
    const image = this.findImage(id)
    return image && { mediaType: image.mediaType, data: readFileSync(image.path, 'base64') }
  }

  findImage(id: unknown): { mediaType: string; path: string } | null {
    if (!isUuid(id)) return null
    const mediaType = IMAGE_TYPES.find((type) => existsSync(this.imagePath(id, type)))
    return mediaType === undefined ? null : { mediaType, path: this.imagePath(id, mediaType) }
  }

  /**
   * The size is counted from the decoded bytes. A folder for each id lets two files with the same
   * name exist side by side.
   */
  saveFile({ name, mediaType, data }: FileInput): StoredFile {
    const bytes = Buffer.from(data, 'base64')
    const ref = { id: randomUUID(), name: safeFileName(name), mediaType, size: bytes.length }
    mkdirSync(join(this.files, ref.id), { recursive: true })
    const path = this.pathOf(ref)
    writeFileSync(path, bytes, { flush: true })
    return { ref, path }
  }

  /**
   * Joins both parts unchecked, so it expects a ref whose id was generated here and whose name has
   * been through `safeFileName`.
   */
  pathOf({ id, name }: FileRef): string {
    return join(this.files, id, name)
  }

  /** The stored files that a message's text lists, in the form in which `filesNote` has added them. */
  pathsIn(text: string): string[] {
    const start = `: ${this.files}${sep}`
    return text.split('\n').flatMap((line) => {
      const at = line.startsWith('- ') ? line.indexOf(start) : -1
      // For a line ending in `: <files>/ID/a.csv` this yields the id and 'a.csv'. A further
      // separator would fill `deeper`, and the line is then ignored.
      const [id, name, ...deeper] = at < 0 ? [] : line.slice(at + start.length).split(sep)
      const path = isUuid(id) && name && name !== '..' && deeper.length === 0 && join(this.files, id, name)
      return path && existsSync(path) ? path : []
    })
  }

  async readFile(id: unknown): Promise<FileInput | null> {
    const folder = isUuid(id) ? join(this.files, id) : ''
    if (!existsSync(folder)) return null
    const file = readdirSync(folder, { withFileTypes: true }).find((entry) => entry.isFile())
    if (!file) return null
    const path = join(folder, file.name)
    // Checked before the content is read. A file of exactly 100 MiB still passes.
    refuseIf(statSync(path).size > READ_MAX_BYTES, ATTACHMENT_COPY.fileTooBigToOpen)
    const pieces: string[] = []
    // The stream's decoder carries incomplete groups of 3 bytes over to the next piece, so padding
    // can appear only at the very end and the pieces join into one valid base64 text.
    const stream = createReadStream(path, { encoding: 'base64', highWaterMark: READ_PIECE_BYTES })
    for await (const piece of stream) pieces.push(piece)
    return { name: file.name, mediaType: '', data: joinedInJson(pieces) }
  }

  beginUpload({ name, mediaType, size }: UploadMeta): { id: string } {
    // Checked at runtime because the declared types guarantee nothing about what a caller sends,
    // and the lines below compare and slice these values.
    const isValid = typeof name === 'string' && typeof mediaType === 'string' && isSize(size)
    refuseIf(!isValid, ATTACHMENT_COPY.fileBad)
    refuseIf(size > UPLOAD_MAX_BYTES, ATTACHMENT_COPY.uploadTooBig)
    this.sweepUploads()
    mkdirSync(this.uploads, { recursive: true })
    refuseIf(readdirSync(this.uploads).length >= UPLOADS_MAX, ATTACHMENT_COPY.uploadTooMany)

    const id = randomUUID()
    const meta: UploadMeta = {
      name: safeFileName(name),
      mediaType: mediaType.slice(0, MEDIA_TYPE_MAX),
      size,
    }
    mkdirSync(join(this.uploads, id))
    writeFileSync(join(this.uploads, id, 'meta.json'), JSON.stringify(meta))
    // This file marks the upload as existing: `readUpload` and the sweep both look for it. It is
    // written last, so the metadata is there by then. With a size of 0 the upload is already
    // complete.
    writeFileSync(this.uploadData(id), '')
    return { id }
  }

  /** Appends a chunk. A page sends the same chunk again when the answer was lost. */
  chunkUpload({ id, offset, data }: { id: string; offset: number; data: string }): { received: number } {
    const { size, received } = this.readUpload(id)
    const isValid = typeof data === 'string' && data.length <= CHUNK_MAX_BASE64 && isSize(offset)
    refuseIf(!isValid, ATTACHMENT_COPY.uploadBroken)
    const bytes = Buffer.from(data, 'base64')
    const end = offset + bytes.length
    // With 3 bytes received, a repeat of bytes 0 to 3 ends at 3 and is answered without being
    // appended twice. The answer tells the page where to go on.
    if (end <= received) return { received }
    // New bytes must start exactly where the data ends, since they are appended and `offset` is
    // not used for writing.
    refuseIf(offset !== received || end > size, ATTACHMENT_COPY.uploadBroken)
    appendFileSync(this.uploadData(id), bytes)
    return { received: end }
  }

  abortUpload(id: unknown): void {
    if (isUuid(id)) rmSync(join(this.uploads, id), { recursive: true, force: true })
  }

  /**
   * Turns finished uploads into stored files for `use`: all of them, or none when one is missing or unfinished. When
   * `use` throws they are uploads again, so that the message can be sent once more.
   */
  takeUploads<Result>(ids: readonly string[], use: (files: StoredFile[]) => Result): Result {
    // Reads every upload before the first one is moved, so an unknown or unfinished one refuses
    // the whole set with nothing to undo.
    const uploads = ids.map((id) => ({ id, ...this.readUpload(id) }))
    const unfinished = uploads.some(({ size, received }) => received !== size)
    refuseIf(unfinished, ATTACHMENT_COPY.uploadUnfinished)
    const taken = new Map<string, StoredFile>()
    let result: Result
    try {
      for (const { id, name, mediaType, size } of uploads) {
        const ref = { id: randomUUID(), name, mediaType, size }
        const path = this.pathOf(ref)
        mkdirSync(join(this.files, ref.id), { recursive: true })
        renameWithRetrySync(this.uploadData(id), path)
        // Recorded only after the rename has succeeded, so the rollback moves back just the files
        // that were really moved.
        taken.set(id, { ref, path })
      }
      // `use` has to finish its work synchronously. A promise that rejects later does so after
      // this block has ended, and brings no upload back.
      result = use([...taken.values()])
    } catch (error) {
      for (const [id, { ref, path }] of taken) {
        // The data must move back before `remove` deletes the folder that holds it. The upload's
        // own folder and its meta.json are still in place.
        renameSync(path, this.uploadData(id))
        this.remove([ref.id])
      }
      throw error
    }
    // Deleted only after `use` has succeeded, because the rollback needs these folders.
    for (const id of ids) this.abortUpload(id)
    return result
  }

  /**
   * An id does not tell whether it names a picture or a file, so both places are tried. Missing
   * entries and malformed ids are passed over.
   */
  remove(ids: readonly string[]): void {
    for (const id of ids.filter(isUuid)) {
      for (const type of IMAGE_TYPES) rmSync(this.imagePath(id, type), { force: true })
      rmSync(join(this.files, id), { recursive: true, force: true })
    }
  }

  /** Deletes uploads that have received nothing for a day. */
  sweepUploads(): void {
    if (!existsSync(this.uploads)) return
    const oldest = this.clock.now() - UPLOAD_KEPT_MS
    for (const id of readdirSync(this.uploads)) {
      try {
        const data = statSync(this.uploadData(id), { throwIfNoEntry: false })
        // Each append renews the modification time, so a slow upload lives on while chunks arrive.
        // A folder without a data file goes at once, whatever its age.
        if (!data || data.mtimeMs < oldest) rmSync(join(this.uploads, id), { recursive: true, force: true })
      } catch {
        // Another program, such as a virus scanner, has the file open. The next sweep tries again.
      }
    }
  }

  private imagePath(id: string, mediaType: string): string {
    return join(this.folder, `${id}.${extensionOf(mediaType)}`)
  }

  private uploadData(id: string): string {
    return join(this.uploads, id, 'data')
  }

  private readUpload(id: unknown): UploadMeta & { received: number } {
    const data = isUuid(id) && statSync(this.uploadData(id), { throwIfNoEntry: false })
    if (!data) throw new Error(ATTACHMENT_COPY.uploadUnknown)
    const meta = JSON.parse(readFileSync(join(this.uploads, id, 'meta.json'), 'utf8'))
    return { ...meta, received: data.size }
  }
}
