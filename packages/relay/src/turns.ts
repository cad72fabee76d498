import { setImmediate as nextTurn } from 'node:timers/promises'

/** Encoding, sealing or parsing this many characters takes a few milliseconds. */
export const CHARS_PER_TURN = 200_000

/** Awaited between two steps of work on a text, so that the event loop runs in between when it is long. */
export const pauseIfLong = async (text: string): Promise<void> => {
  if (text.length >= CHARS_PER_TURN) await nextTurn()
}
