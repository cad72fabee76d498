import { statSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { renameFolder } from '../../core'
import {
  type DownloadTexts,
  fetchFile,
  fetchListing,
  type HubRequestOptions,
  hasPinnedHash,
  type Pin,
} from '../../model-hub'
import type { ModelFile, SpeechModel } from './catalog'

/** Three retries, so each file gets four tries. */
const RETRY_DELAYS_MS = [1000, 3000, 10_000]
const MODEL_INTEGRITY_FAILED = 'Downloaded model file failed integrity verification'

const TEXTS: DownloadTexts = {
  http: (status) => `HTTP ${status}`,
  tooLong: (bytes, size) => `Model download exceeded its expected size (${bytes} of ${size} bytes)`,
  endedEarly: (bytes, size) => `Model download ended at ${bytes} of ${size} bytes`,
}

const sizeOf = (file: string): number | null => {
  try {
    return statSync(file).size
  } catch {
    return null // A file that cannot be examined counts as missing.
  }
}

/** Compares only sizes: the digests were checked before the folder got its final name. */
export const isComplete = ({ files }: SpeechModel, dir: string): boolean =>
  files.every(({ name, sizeBytes }) => sizeOf(path.join(dir, name)) === sizeBytes)

/** All files with the hash that each must have. Fails if a file has none, so that nothing unchecked is downloaded. */
const pinnedFiles = async (
  model: SpeechModel,
  options: HubRequestOptions,
): Promise<(ModelFile & { pin: Pin })[]> => {
  const listing = model.files.every(({ sha256 }) => sha256)
    ? null
    : await fetchListing(model.listingUrl, options)
  return model.files.map((file) => {
    if (!/^[^./\\][^/\\]*$/.test(file.name)) throw new Error(`Invalid model download filename: ${file.name}`)
    if (file.sha256) return { ...file, pin: `sha256:${file.sha256}` }
    const listed = listing?.get(file.name)
    if (listed?.size !== file.sizeBytes) throw new Error(MODEL_INTEGRITY_FAILED)
    return { ...file, pin: listed.pin }
  })
}

const remove = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 3 })

/** Downloads and verifies the model in a temporary folder, which replaces the old one only when it is complete. */
export const downloadModel = async (
  model: SpeechModel,
  dir: string,
  {
    onProgress,
    ...given
  }: Pick<HubRequestOptions, 'fetch' | 'sleep' | 'signal'> & { onProgress(fraction: number): void },
): Promise<void> => {
  const options: HubRequestOptions = { ...given, retryDelaysMs: RETRY_DELAYS_MS, texts: TEXTS }
  const staging = `${dir}.partial`
  try {
    await remove(staging)
    await mkdir(staging, { recursive: true })
    let done = 0
    for (const { name, url, sizeBytes: size, pin } of await pinnedFiles(model, options)) {
      const target = path.join(staging, name)
      const onBytes = (bytes: number) => onProgress((done + bytes) / model.sizeBytes)
      await fetchFile({ url, target, size, onBytes }, options)
      if (!(await hasPinnedHash(target, size, pin))) throw new Error(MODEL_INTEGRITY_FAILED)
      done += size
    }
    if (!isComplete(model, staging)) throw new Error('Model files missing after download')
    await remove(dir)
    await renameFolder(staging, dir)
  } catch (error) {
    await remove(staging).catch(() => {}) // Ignored: the next download removes it, and the first error is more useful.
    throw error
  }
}
