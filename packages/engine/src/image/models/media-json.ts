// JSON bodies that carry media in base64. One step over tens of megabytes would hold up the whole engine, so both
// directions go in pieces.
import { randomUUID } from 'node:crypto'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { MediaBytes } from '../flow/media-bytes'

/** A multiple of 3 and of 4, so that pieces of bytes and of base64 can be converted one by one. */
const PIECE = 3 * 2 ** 18
/** Longer texts of an answer are media; adapters read no other text of such a length. */
const LONG_TEXT = 2 ** 16
const QUOTE = 0x22
const BACKSLASH = 0x5c

/** Bytes that `writeJson` writes in base64. */
export class Base64Text {
  constructor(
    readonly data: Uint8Array,
    readonly prefix = '',
  ) {}
}

export const dataUri = ({ mediaType, data }: MediaBytes): Base64Text =>
  new Base64Text(data, `data:${mediaType};base64,`)

export const writeJson = async (value: unknown): Promise<Buffer> => {
  const media: Base64Text[] = []
  const mark = randomUUID()
  const json = JSON.stringify(value, (_, item: unknown) => {
    if (!(item instanceof Base64Text)) return item
    media.push(item)
    return mark
  })
  const [first = '', ...rest] = json.split(mark)
  const parts = [Buffer.from(first)]
  for (const [index, { data, prefix }] of media.entries()) {
    parts.push(Buffer.from(prefix))
    const bytes = Buffer.from(data.buffer, data.byteOffset, data.byteLength)
    for (let at = 0; at < bytes.length; at += PIECE) {
      parts.push(Buffer.from(bytes.toString('base64', at, at + PIECE), 'latin1'))
      await nextTurn()
    }
    parts.push(Buffer.from(rest[index] ?? ''))
  }
  return Buffer.concat(parts)
}

/** Reads a JSON answer, in which bytes then stand for the long texts. */
export const readJson = async (answer: Pick<Response, 'arrayBuffer'>): Promise<unknown> => {
  const body = Buffer.from(await answer.arrayBuffer())
  const media: Buffer[] = []
  const mark = randomUUID()
  const parts: Buffer[] = []
  let taken = 0
  for (let open = body.indexOf(QUOTE); open >= 0; ) {
    const close = endOfText(body, open)
    if (close < 0) break // no JSON, as the parser will say
    const content = body.subarray(open + 1, close)
    if (content.length > LONG_TEXT && !content.includes(BACKSLASH)) {
      parts.push(body.subarray(taken, open + 1), Buffer.from(mark + media.length))
      media.push(await decoded(content))
      taken = close
    }
    open = body.indexOf(QUOTE, close + 1)
  }
  parts.push(body.subarray(taken))
  return JSON.parse(Buffer.concat(parts).toString(), (_, value: unknown) =>
    typeof value === 'string' && value.startsWith(mark) ? media[Number(value.slice(mark.length))] : value,
  )
}

const endOfText = (body: Buffer, open: number): number => {
  let close = body.indexOf(QUOTE, open + 1)
  while (close >= 0 && isEscaped(body, close)) close = body.indexOf(QUOTE, close + 1)
  return close
}

const isEscaped = (body: Buffer, quote: number): boolean => {
  let at = quote
  while (body[at - 1] === BACKSLASH) at -= 1
  return (quote - at) % 2 === 1
}

const decoded = async (base64: Buffer): Promise<Buffer> => {
  const pieces: Buffer[] = []
  for (let at = 0; at < base64.length; at += PIECE) {
    pieces.push(Buffer.from(base64.toString('latin1', at, at + PIECE), 'base64'))
    await nextTurn()
  }
  return Buffer.concat(pieces)
}

/** The bytes of a field that holds media. */
export const bytesOf = (value: unknown): Uint8Array | undefined => {
  if (value instanceof Uint8Array) return value
  return typeof value === 'string' && value !== '' ? Buffer.from(value, 'base64') : undefined
}
