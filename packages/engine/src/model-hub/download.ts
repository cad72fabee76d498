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

/** How requests to the hub are retried. */
export interface Tries {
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
  /** Bytes that it already contains are kept as the beginning of the file. */
  target: string
  size: number
  onBytes(bytes: number): void
}

/** An error that a retry cannot fix. */
class Final extends Error {}

/** Downloads the file up to its size. Each retry continues where the last one ended. Does not verify the bytes. */
export const fetchFile = (file: WantedFile, tries: Tries): Promise<void> =>
  withRetries(() => fetchRest(file, tries), tries)

export const fetchListing = async (url: string, tries: Tries): Promise<Listing> =>
  readListing(await fetchJson(url, tries))

/** The current commit of a repository; null when the hub does not name one. */
export const fetchCommit = async (repo: string, tries: Tries): Promise<string | null> =>
  readCommit(await fetchJson(repoUrl(repo), tries))

const fetchJson = (url: string, tries: Tries): Promise<unknown> =>
  withRetries(async () => new Response((await get(url, tries)).body).json(), tries)

const withRetries = async <T>(attempt: () => Promise<T>, tries: Tries): Promise<T> => {
  const { retryDelaysMs, signal, sleep = (ms) => delay(ms, undefined, { signal }) } = tries
  for (const wait of retryDelaysMs) {
    try {
      return await attempt()
    } catch (error) {
      if (error instanceof Final || signal.aborted) throw error
    }
    await sleep(wait)
  }
  return attempt()
}

const get = async (url: string, tries: Tries, offset = 0) => {
  const { fetch: request = fetch, signal, texts } = tries
  const headers = { ...tries.headers, ...(offset > 0 && { Range: `bytes=${offset}-` }) }
  const answer = await request(url, { headers, signal })
  const { ok, status, body } = answer
  const isBlocked = isBlockPage(answer)
  if (ok && body && !isBlocked) return { status, body }
  await body?.cancel()
  if (isBlocked) throw new Final(LINE_BLOCKED)
  throw new (status === 429 || status >= 500 ? Error : Final)(texts.http(status))
}

const fetchRest = async ({ url, target, size, onBytes }: WantedFile, tries: Tries): Promise<void> => {
  const staged = (await stat(target).catch(() => null))?.size
  if (staged === size) return onBytes(size)
  const offset = staged && staged < size ? staged : 0

  const { status, body } = await get(url, tries, offset)
  // A server that ignores the range sends the whole file again.
  let bytes = status === 206 ? offset : 0
  const file = await open(target, bytes > 0 ? 'a' : 'w')
  try {
    for await (const chunk of body) {
      bytes += chunk.length
      if (bytes > size) throw new Final(tries.texts.tooLong(bytes, size, status))
      await file.writeFile(chunk) // Unlike `write`, `writeFile` always stores the whole chunk.
      onBytes(bytes)
    }
    if (bytes < size) throw new Error(tries.texts.endedEarly(bytes, size))
    // Later only the size is checked, so after a power cut the file must not have its size without its bytes.
    await file.sync()
  } finally {
    await file.close()
  }
}
