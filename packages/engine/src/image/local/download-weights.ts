import { statSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { renameFolder, writeFileDurableSync } from '../../core'
import {
  fetchCommit,
  fetchFile,
  fetchListing,
  fileUrl,
  type HubRequestOptions,
  hasPinnedHash,
  listingUrl,
  type Pin,
  repoPage,
} from '../../model-hub'
import { bytesOf, type LocalModel } from './catalog'
import { type freeBytes, spaceShortage } from './free-bytes'
import { WEIGHTS_COPY } from './texts'

/** The marker file in a model's folder says that all files were verified. */
export const MARKER = '.pelmoria-weights.json'
/** Four pauses, so five tries for each file. */
const RETRY_DELAYS_MS = [1000, 3000, 10_000, 30_000]

export interface DownloadOptions extends Pick<HubRequestOptions, 'fetch' | 'sleep' | 'signal'> {
  /** The person's token of the model hub. */
  token: string | null
  free?: typeof freeBytes
  onProgress(fraction: number): void
}

export const stagingOf = (folder: string): string => `${folder}.partial`

/**
 * Downloads and verifies all files in a temporary folder, which then replaces the model's folder. After a failure, the
 * next download continues with what has arrived.
 */
export const downloadWeights = async (
  model: LocalModel,
  folder: string,
  { free, onProgress, ...options }: DownloadOptions,
): Promise<void> => {
  const staging = stagingOf(folder)
  const requestOptions = requestOptionsFor(model, options)
  const { revision, files } = await pinnedFiles(model, requestOptions)

  await mkdir(staging, { recursive: true })
  const arrived = files.map(({ name, size }) => Math.min(size, sizeOf(path.join(staging, name)) ?? 0))
  const total = bytesOf(model)
  const full = await spaceShortage(staging, total - sum(arrived), free)
  if (full) throw new Error(WEIGHTS_COPY.disk(full.needGb, full.freeGb))

  let done = 0
  for (const { name, size, pin } of files) {
    const target = path.join(staging, name)
    const onBytes = (bytes: number) => onProgress((done + bytes) / total)
    await mkdir(path.dirname(target), { recursive: true })
    await fetchFile({ url: fileUrl(model.repo, revision, name), target, size, onBytes }, requestOptions)
    if (!(await hasPinnedHash(target, size, pin, options.signal))) {
      await rm(target)
      throw new Error(WEIGHTS_COPY.integrity(name))
    }
    done += size
  }
  const marker = { repo: model.repo, revision, at: Date.now() }
  writeFileDurableSync(path.join(staging, MARKER), JSON.stringify(marker))
  await removeFolder(folder)
  await renameFolder(staging, folder)
}

const requestOptionsFor = (
  { repo, gated }: LocalModel,
  { token, ...options }: Omit<DownloadOptions, 'free' | 'onProgress'>,
): HubRequestOptions => {
  const page = repoPage(repo).replace('https://', '')
  if (gated && !token) throw new Error(WEIGHTS_COPY.needToken(page))
  return {
    ...options,
    retryDelaysMs: RETRY_DELAYS_MS,
    ...(gated && { headers: { Authorization: `Bearer ${token}` } }),
    texts: {
      http: (status) =>
        status === 401 || status === 403 ? WEIGHTS_COPY.denied(page) : WEIGHTS_COPY.http(status),
      tooLong: (_bytes, _size, status) => WEIGHTS_COPY.tooLong(status),
      endedEarly: WEIGHTS_COPY.endedEarly,
    },
  }
}

/** Every file with its expected digest, from the catalog or from the hub's listing of the commit. */
const pinnedFiles = async (
  model: LocalModel,
  requestOptions: HubRequestOptions,
): Promise<{ revision: string; files: { name: string; size: number; pin: Pin }[] }> => {
  const revision = model.revision ?? (await fetchCommit(model.repo, requestOptions))
  if (!revision) throw new Error(WEIGHTS_COPY.noCommit)
  const listing = model.files.every(([, , pin]) => pin)
    ? undefined
    : await fetchListing(listingUrl(model.repo, revision), requestOptions)
  const files = model.files.map(([name, size, ownPin]) => {
    const listed = listing?.get(name)
    const pin = ownPin ?? (listed?.size === size ? listed.pin : undefined)
    if (!pin) throw new Error(WEIGHTS_COPY.changed(name))
    return { name, size, pin }
  })
  return { revision, files }
}

const sum = (numbers: readonly number[]): number => numbers.reduce((total, one) => total + one, 0)

export const sizeOf = (file: string): number | undefined => statSync(file, { throwIfNoEntry: false })?.size

/** Retries, since Windows keeps files locked for a moment after their use. */
export const removeFolder = (folder: string): Promise<void> =>
  rm(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 300 })
