// The name-card model of NAVER CLOVA OCR.
import { randomUUID } from 'node:crypto'
import {
  CARD_FIELDS,
  type CardImage,
  extensionOf,
  fields,
  isRecord,
  parseJson,
  records,
  text,
} from '@pelmoria/contract'
import { type Clock, systemClock } from '../core'
import { checkFields } from './card-checks'
import type { CardReading } from './card-reading'
import { type ClovaKey, checkInvokeUrl, checkSecret } from './clova-key'
import { CLOVA_COPY } from './texts'

const TIMEOUT_MS = 30_000

export interface ClovaRequest extends ClovaKey {
  image: CardImage
}

interface ClovaOptions {
  clock?: Clock
  /** Replaces the vendor's address in tests. */
  origin?: string
  /** Ends the request early. */
  signal?: AbortSignal
}

export const readWithClova = async (
  { invokeUrl, secret, image }: ClovaRequest,
  { clock = systemClock, origin, signal }: ClovaOptions = {},
): Promise<CardReading> => {
  const format = extensionOf(image.mediaType)
  // Other image types, such as GIF and WebP, are refused before anything is sent.
  if (format !== 'png' && format !== 'jpg') throw new Error(CLOVA_COPY.badFormat)
  const url = new URL(checkInvokeUrl(invokeUrl))
  const headers = { 'X-OCR-SECRET': checkSecret(secret), 'Content-Type': 'application/json' }

  // Separate from the caller's `signal`, so that the catch block can tell a timeout from a stop.
  const late = new AbortController()
  const timer = clock.setTimeout(() => late.abort(), TIMEOUT_MS)
  try {
    const response = await fetch(origin ? origin + url.pathname : url, {
      method: 'POST',
      headers,
      redirect: 'error', // A redirect would send the secret to another server.
      signal: signal ? AbortSignal.any([late.signal, signal]) : late.signal,
      body: JSON.stringify({
        version: 'V2',
        requestId: randomUUID(),
        timestamp: clock.now(),
        images: [{ format, name: 'card', data: image.data }],
      }),
    })
    // The await keeps reading the body inside the try block, so the timeout covers the body too,
    // and the timer is cleared only afterwards.
    if (response.ok) return parseClova(parseJson(await response.text()))
    // The body of a refusal is not used; cancelling it releases the connection.
    await response.body?.cancel()
    throw new Error(refusalText(response.status))
  } catch (error) {
    // An abort by the caller, a network failure or a refusal passes through unchanged.
    throw late.signal.aborted ? new Error(CLOVA_COPY.timeout) : error
  } finally {
    clock.clearTimeout(timer)
  }
}

const refusalText = (status: number): string => {
  if (status === 401) return CLOVA_COPY.badKey
  // The service also answers 400 when a rate limit is reached.
  return status === 400 || status === 429 ? CLOVA_COPY.busy : CLOVA_COPY.http(status)
}

/**
 * Reads only the first image, since a request sends just one. An answer of the wrong shape and a
 * photo that the service could not read give different errors.
 */
export const parseClova = (body: unknown): CardReading => {
  const { images } = fields(body)
  const image: unknown = Array.isArray(images) ? images[0] : undefined
  if (!isRecord(image)) throw new Error(CLOVA_COPY.unexpected)
  if (image.inferResult !== 'SUCCESS') throw new Error(CLOVA_COPY.unreadable)
  const { result, meta } = fields(image.nameCard)
  if (!isRecord(result)) throw new Error(CLOVA_COPY.unexpected)
  // Looks up each card field under the same name in the result. The lenient check then cuts texts
  // that are too long, so one bad field does not lose the whole reading.
  const found = Object.fromEntries(CARD_FIELDS.map((field) => [field, joined(result[field])]))
  return {
    fields: checkFields(found, undefined, true),
    language: text(fields(meta).estimatedLanguage) ?? null,
  }
}

/**
 * A field can have several items, such as two phone numbers: " 02-1 ", "" and "02-2" become "02-1
 * 02-2".
 */
const joined = (items: unknown): string =>
  records(items)
    .map((item) => text(item.text)?.trim())
    .filter(Boolean)
    .join(' ')
