import { open, stat } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { isBlockPage, LINE_BLOCKED } from '../core'
import { type Listing, readCommit, readListing, repoUrl } from './hub'

/** The error messages of a download. */
export interface DownloadTexts {
  http(status: number): string
  tooLong(bytes: number, size: number, status: number): string
  endedEarly(bytes: number, size: number): string
}

/** Options for requests to the hub, which are retried. */
export interface HubRequestOptions {
  /** The wait before each further attempt. */
  retryDelaysMs: readonly number[]
  texts: DownloadTexts
  signal: AbortSignal
  headers?: Record<string, string>
  fetch?: typeof fetch
  sleep?(ms: number): Promise<unknown>
}

interface WantedFile {
  url: string
  /** Where the file is stored. A partial download there is continued. */
  target: string
  size: number
  onBytes(bytes: number): void
}

/** An error that a retry cannot fix. */
class PermanentError extends Error {}

/** Downloads the file up to its size. Each retry continues where the last one ended. Does not verify the bytes. */
export const fetchFile = (file: WantedFile, options: HubRequestOptions): Promise<void> =>
  withRetries(() => fetchRest(file, options), options)

export const fetchListing = async (url: string, options: HubRequestOptions): Promise<Listing> =>
  readListing(await fetchJson(url, options))

/** The current commit of a repository; null when the hub does not name one. */
export const fetchCommit = async (repo: string, options: HubRequestOptions): Promise<string | null> =>
  readCommit(await fetchJson(repoUrl(repo), options))

const fetchJson = (url: string, options: HubRequestOptions): Promise<unknown> =>
  withRetries(async () => new Response((await get(url, options)).body).json(), options)

const withRetries = async <T>(attempt: () => Promise<T>, options: HubRequestOptions): Promise<T> => {
  const { retryDelaysMs, signal, sleep = (ms) => delay(ms, undefined, { signal }) } = options
  for (const wait of retryDelaysMs) {
    try {
      return await attempt()
    } catch (error) {
      if (error instanceof PermanentError || signal.aborted) throw error
    }
    await sleep(wait)
  }
  return attempt()
}

const get = async (url: string, options: HubRequestOptions, offset = 0) => {
  const { fetch: request = fetch, signal, texts } = options
  const headers = { ...options.headers, ...(offset > 0 && { Range: `bytes=${offset}-` }) }
  const answer = await request(url, { headers, signal })
  const { ok, status, body } = answer
  const isBlocked = isBlockPage(answer)
  if (ok && body && !isBlocked) return { status, body }
  await body?.cancel()
  if (isBlocked) throw new PermanentError(LINE_BLOCKED)
  throw new (status === 429 || status >= 500 ? Error : PermanentError)(texts.http(status))
}

const fetchRest = async (
  { url, target, size, onBytes }: WantedFile,
  options: HubRequestOptions,
): Promise<void> => {
  const existingBytes = (await stat(target).catch(() => null))?.size
  if (existingBytes === size) return onBytes(size)
  const offset = existingBytes && existingBytes < size ? existingBytes : 0

  const { status, body } = await get(url, options, offset)
  // A server that ignores the range sends the whole file again.
  let bytes = status === 206 ? offset : 0
  const file = await open(target, bytes > 0 ? 'a' : 'w')
  try {
    for await (const chunk of body) {
      bytes += chunk.length
      if (bytes > size) throw new PermanentError(options.texts.tooLong(bytes, size, status))
      await file.writeFile(chunk) // Unlike `write`, `writeFile` always stores the whole chunk.
      onBytes(bytes)
    }
    if (bytes < size) throw new Error(options.texts.endedEarly(bytes, size))
    // Flush to disk: after a power cut a file could have its full size but not its bytes, and later only the size is
    // checked.
    await file.sync()
  } finally {
    await file.close()
  }
}
