// Reads and writes JSON with base64 media. Tens of megabytes in one step would block the engine, so both directions
// work in chunks.
import { randomUUID } from 'node:crypto'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { MediaBytes } from '../flow/media-bytes'

/** A multiple of 3 and of 4, so that each chunk can be converted between bytes and base64 by itself. */
const PIECE = 3 * 2 ** 16
/** Longer strings are taken for media. Adapters read no other strings of this length. */
const LONG_TEXT = 2 ** 16
const QUOTE = 0x22
const QUOTE_MARK = Buffer.from('"')
const BACKSLASH = 0x5c

/** Bytes that `encodeJson` encodes as base64. */
export class Base64Text {
  constructor(
    readonly data: Uint8Array,
    readonly prefix = '',
  ) {}
}

export const dataUri = ({ mediaType, data }: MediaBytes): Base64Text =>
  new Base64Text(data, `data:${mediaType};base64,`)

/** Returns the JSON text in chunks, encoded without blocking the event loop. */
export const encodeJson = async (value: unknown): Promise<Buffer[]> => {
  const media: Base64Text[] = []
  const mark = randomUUID()
  const json = JSON.stringify(value, (_, item: unknown) => {
    if (!(item instanceof Base64Text)) return item
    media.push(item)
    return mark
  })
  const [first = '', ...rest] = json.split(mark)
  const pieces = [Buffer.from(first)]
  for (const [index, { data, prefix }] of media.entries()) {
    pieces.push(Buffer.from(prefix))
    const bytes = Buffer.from(data.buffer, data.byteOffset, data.byteLength)
    for (let at = 0; at < bytes.length; at += PIECE) {
      pieces.push(Buffer.from(bytes.toString('base64', at, at + PIECE), 'latin1'))
      await nextTurn()
    }
    pieces.push(Buffer.from(rest[index] ?? ''))
  }
  return pieces
}

type Body = AsyncIterable<Uint8Array> | Iterable<Uint8Array> | null

/** Parses a JSON response. Long strings become bytes; while parsing, `mark` and a number stand for each of them. */
export const readJson = async (body: Body): Promise<unknown> => {
  const media: Buffer[] = []
  const mark = randomUUID()
  const json: Buffer[] = []
  let isText = false
  for await (const part of splitAtQuotes(body)) {
    if (isText && isMedia(part)) {
      json.push(Buffer.from(mark + media.length))
      media.push(await decoded(part))
    } else json.push(...part)
    json.push(QUOTE_MARK)
    isText = !isText
  }
  json.pop() // no quote follows the last part
  return JSON.parse(Buffer.concat(json).toString(), (_, value: unknown) =>
    typeof value === 'string' && value.startsWith(mark) ? media[Number(value.slice(mark.length))] : value,
  )
}

/** Splits the body at its quotes. Every second part is the content of a string, in the chunks in which it arrived. */
async function* splitAtQuotes(body: Body): AsyncGenerator<Buffer[]> {
  let part: Buffer[] = []
  for await (const { buffer, byteOffset, byteLength } of body ?? []) {
    const chunk = Buffer.from(buffer, byteOffset, byteLength)
    let from = 0
    for (let quote = chunk.indexOf(QUOTE); quote >= 0; quote = chunk.indexOf(QUOTE, quote + 1)) {
      const piece = chunk.subarray(from, quote)
      if (endsInEscape(part, piece)) continue
      yield [...part, piece]
      part = []
      from = quote + 1
    }
    part.push(chunk.subarray(from))
  }
  yield part
}

/** Whether a part ends with an odd number of backslashes, which can begin in earlier chunks. */
const endsInEscape = (earlier: Buffer[], piece: Buffer): boolean => {
  let start = piece.length
  while (piece[start - 1] === BACKSLASH) start -= 1
  const isOdd = (piece.length - start) % 2 === 1
  const before = start === 0 ? earlier.at(-1) : undefined
  return before ? isOdd !== endsInEscape(earlier.slice(0, -1), before) : isOdd
}

const lengthOf = (pieces: Buffer[]): number => pieces.reduce((sum, { length }) => sum + length, 0)

/** Whether a string is base64 media: long, and without JSON escapes. */
const isMedia = (text: Buffer[]): boolean =>
  lengthOf(text) > LONG_TEXT && !text.some((piece) => piece.includes(BACKSLASH))

const decoded = async (base64: Buffer[]): Promise<Buffer> => {
  const bytes = Buffer.allocUnsafe(Math.ceil((lengthOf(base64) * 3) / 4))
  let filled = 0
  let rest = ''
  for (const part of base64) {
    for (let at = 0; at < part.length; at += PIECE) {
      const letters = rest + part.toString('latin1', at, at + PIECE)
      const whole = letters.length - (letters.length % 4)
      filled += bytes.write(letters.slice(0, whole), filled, 'base64')
      rest = letters.slice(whole)
      await nextTurn()
    }
  }
  filled += bytes.write(rest, filled, 'base64')
  return bytes.subarray(0, filled)
}

/** The bytes of a media field. `readJson` has already decoded a long one, but not a short one. */
export const bytesOf = (value: unknown): Uint8Array | undefined => {
  if (value instanceof Uint8Array) return value
  return typeof value === 'string' && value !== '' ? Buffer.from(value, 'base64') : undefined
}
