import { type Fields, isRecord, parseJson } from '../common'
import type { ReplyPart } from './records'

export const RELAY_PART_BYTES = 1_048_576
const MAX_PARTS = 1024

/**
 * Whether the text is at most `maxBytes` long in UTF-8. Each UTF-16 unit takes one to three bytes, so most texts need
 * no encoding to tell.
 */
export const fitsInBytes = (text: string, maxBytes: number): boolean =>
  text.length * 3 <= maxBytes ||
  (text.length <= maxBytes && new TextEncoder().encode(text).length <= maxBytes)

/** The messages to send for a record: its JSON if that fits, otherwise parts. `maxBytes` is at least 8. */
export const splitReply = <R extends { id: string }>(record: R, maxBytes = RELAY_PART_BYTES): string[] => [
  ...replyTexts(record.id, JSON.stringify(record), maxBytes),
]

/** Yields the same messages as `splitReply`, one at a time, so that the sender can pause in between. */
export function* replyTexts(id: string, json: string, maxBytes: number): Generator<string> {
  if (fitsInBytes(json, maxBytes)) {
    yield json
    return
  }
  yield* partTexts(id, slicesOf(json, maxBytes))
}

/** Cuts JSON into slices that each fit into one part. */
export const slicesOf = (json: string, maxBytes: number): string[] => {
  // A UTF-16 unit takes at most three bytes; the part's other fields need some room too.
  const step = Math.max(2, Math.floor(maxBytes / 4))
  const slices: string[] = []
  for (let start = 0; start < json.length; ) {
    const splitsPair = (json.codePointAt(start + step - 1) ?? 0) > 0xffff
    const end = start + step - (splitsPair ? 1 : 0)
    slices.push(json.slice(start, end))
    start = end
  }
  return slices
}

export function* partTexts(id: string, slices: readonly string[]): Generator<string> {
  for (const [part, text] of slices.entries())
    yield JSON.stringify({ id, part, parts: slices.length, text } satisfies ReplyPart)
}

const isPart = (record: Fields): record is Fields & ReplyPart =>
  typeof record.id === 'string' &&
  typeof record.part === 'number' &&
  typeof record.parts === 'number' &&
  typeof record.text === 'string'

/** Puts long records together from their parts. */
export class PartCollector {
  readonly #texts = new Map<string, string[]>()

  /** Returns the whole record, a record with an error, or undefined while parts are missing. */
  add(record: Fields): Fields | undefined {
    if (!isPart(record)) return record
    const { id, part, parts, text } = record
    const texts = this.#texts.get(id) ?? []
    this.#texts.delete(id)
    if (part !== texts.length || parts > MAX_PARTS) return { id, error: 'reply_parts_out_of_order' }
    texts.push(text)
    if (texts.length < parts) {
      this.#texts.set(id, texts)
      return undefined
    }
    const whole = parseJson(texts.join(''))
    return isRecord(whole) ? whole : { id, error: 'reply_parts_invalid' }
  }

  clear(): void {
    this.#texts.clear()
  }
}
