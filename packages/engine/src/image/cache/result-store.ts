import { randomBytes } from 'node:crypto'
import { createReadStream } from 'node:fs'
import path from 'node:path'
import { extensionOf } from '@pelmoria/contract'
import type { MediaValue } from '../flow/flow-value'
import type { MediaBytes, MediaFile } from '../flow/media-bytes'
import { makeImageDir } from '../graph-files/image-folder'
import { hashFile } from '../media/hash-file'
import { kindOf } from '../media/media-types'
import { relOf } from './result-path'
import { writeAtomic } from './write-atomic'

/** Content of "results/KEY.json": the stored results of one node's work. */
interface ResultManifest {
  files: { file: string; mediaType: string; hash: string }[]
  costUsd: number
  /** When the manifest was written. */
  at: number
}

interface ResultStoreOptions {
  /** The conversation's folder. */
  cwd: string
  graphName: string
  /** The cache key of the node's work. */
  key: string
  /** Makes a small JPEG of a stored picture; null where that is not possible. */
  preview(file: string): Promise<Uint8Array | null>
}

/** The name of the small picture beside a result. */
export const thumbOf = (file: string): string => file.replace(/\.\w+$/, '.thumb.jpg')

/** Stores what one execution of a node makes. */
export class ResultStore {
  /** In the order in which they were stored. */
  readonly kept: MediaValue[] = []
  /** Distinguishes the files from those of an earlier execution of the same work. */
  private readonly batch = randomBytes(4).toString('hex')
  private count = 0

  constructor(private readonly options: ResultStoreOptions) {}

  keep = async (media: readonly (MediaBytes | MediaFile)[]): Promise<MediaValue[]> => {
    const { cwd, key } = this.options
    const folder = makeImageDir(cwd, 'results')
    const values: MediaValue[] = []
    for (const item of media) {
      const name = `${key}-${this.batch}-${this.count++}.${extensionOf(item.mediaType)}`
      const value = await store(path.join(folder, name), item)
      this.kept.push(value)
      values.push(value)
    }
    return values
  }

  /** Call it after `writeManifest`, so that a crash in here does not lose results that the person has paid for. */
  async makePreviews(): Promise<void> {
    for (const { type, path: file } of this.kept) {
      const thumb = type === 'image' ? await this.options.preview(file) : null
      if (thumb) await writeAtomic(thumbOf(file), thumb)
    }
  }

  /** Stores a copy under the given name among the graph's outputs. Replaces an earlier one. */
  save = async (file: string, media: MediaBytes | MediaFile): Promise<MediaValue> => {
    const { cwd, graphName } = this.options
    return store(path.join(makeImageDir(cwd, `outputs/${graphName}`), file), media)
  }

  /** Records the results as complete. From then on, the same work uses them again. */
  async writeManifest(costUsd: number, at: number): Promise<void> {
    const { cwd, key } = this.options
    const files = this.kept.map(({ path: file, mediaType, hash }) => ({
      file: relOf(cwd, file),
      mediaType,
      hash,
    }))
    const manifest: ResultManifest = { files, costUsd, at }
    await writeAtomic(path.join(makeImageDir(cwd, 'results'), `${key}.json`), JSON.stringify(manifest))
  }
}

async function* bytesOf(file: string): AsyncGenerator<Uint8Array> {
  yield* createReadStream(file, { highWaterMark: 1024 * 1024 })
}

const store = async (file: string, media: MediaBytes | MediaFile): Promise<MediaValue> => {
  const { mediaType } = media
  await writeAtomic(file, 'path' in media ? bytesOf(media.path) : media.data)
  return { type: kindOf(mediaType), path: file, mediaType, hash: await hashFile(file) }
}
