import { setImmediate } from 'node:timers/promises'
import type { MediaBytes, MediaSource } from '../flow/media-bytes'
import type { ClipKind, ModelFetch } from '../flow/model-adapter'
import { Refusal } from '../flow/refusal'
import { kindOf, sniffMedia } from '../media/media-types'
import { safeDownloadUrl } from './safe-download-url'
import { JOB_COPY } from './texts'

export const DOWNLOAD_MAX_BYTES = 512 * 1024 * 1024
const MAX_REDIRECTS = 5
const REDIRECTS: readonly number[] = [301, 302, 303, 307, 308]

interface DownloadOptions {
  fetch: ModelFetch
  signal: AbortSignal
  /** Headers for an address. Called again for each redirect, so that no key reaches another host. */
  headers?(url: string): Record<string, string> | undefined
  want?: ClipKind
}

/** Loads a clip or sound that a model returned as bytes or as an address. The type is read from the bytes. */
export const fetchMedia = async (made: MediaSource, options: DownloadOptions): Promise<MediaBytes> => {
  const { want = 'video' } = options
  const data = 'url' in made ? await download(made.url, options) : made.data
  const mediaType = sniffMedia(data)
  if (mediaType && kindOf(mediaType) === want) return { mediaType, data }
  throw new Refusal(want === 'audio' ? JOB_COPY.notAudio : JOB_COPY.notVideo)
}

const download = async (url: string, options: DownloadOptions): Promise<Uint8Array> => {
  const answer = await fetchWithRedirects(url, options, MAX_REDIRECTS)
  if (answer.ok) return readBody(answer)
  await answer.body?.cancel()
  throw new Refusal(`${JOB_COPY.badUrl} (HTTP ${answer.status})`, answer.status)
}

const fetchWithRedirects = async (
  raw: string,
  options: DownloadOptions,
  redirectsLeft: number,
): Promise<Response> => {
  const url = safeDownloadUrl(raw)?.href
  if (!url) throw new Refusal(JOB_COPY.badUrl)
  const { fetch, signal, headers } = options
  const answer = await fetch(url, { headers: headers?.(url), signal, redirect: 'manual' })
  const next = REDIRECTS.includes(answer.status) ? answer.headers.get('location') : null
  if (next === null || redirectsLeft === 0) return answer
  await answer.body?.cancel()
  return fetchWithRedirects(URL.parse(next, url)?.href ?? '', options, redirectsLeft - 1)
}

const readBody = async ({ headers, body }: Response): Promise<Uint8Array> => {
  if (Number(headers.get('content-length')) > DOWNLOAD_MAX_BYTES) {
    await body?.cancel()
    throw new Refusal(JOB_COPY.tooBig)
  }
  const pieces: Uint8Array[] = []
  let size = 0
  for await (const piece of body ?? []) {
    size += piece.length
    if (size > DOWNLOAD_MAX_BYTES) throw new Refusal(JOB_COPY.tooBig)
    pieces.push(piece)
  }
  const data = Buffer.allocUnsafe(size)
  let end = size
  // Starts with the last piece, so that each copied one leaves the array and its memory can be freed.
  for (let piece = pieces.pop(); piece; piece = pieces.pop()) {
    end -= piece.length
    data.set(piece, end)
    await setImmediate() // copying a large clip at once would block the engine
  }
  return data
}
