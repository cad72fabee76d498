import { setImmediate as nextTurn } from 'node:timers/promises'
import { jsonPieces, partTexts, slicesOf } from '@pelmoria/contract'
import { CHARS_PER_TURN } from '../turns'

/** Splits a record with a text of megabytes into messages, without blocking the event loop. */
export const longReplyTexts = async (
  record: { id: string },
  partBytes: number,
): Promise<Iterable<string>> => {
  const slices: string[] = []
  let json = ''
  for (const piece of jsonPieces(record)) {
    json += piece
    if (json.length < CHARS_PER_TURN) continue
    slices.push(...slicesOf(json, partBytes))
    json = ''
    await nextTurn()
  }
  return partTexts(record.id, [...slices, ...slicesOf(json, partBytes)])
}
