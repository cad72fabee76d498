import { cut, oneLine } from '../core'
import { COORDINATOR_COPY } from './texts'

export const TITLE_MAX = 80
export const THREAD_TEXT_MAX_BYTES = 20_000

/** Titles are quoted in notes for an agent, so characters that could end the quotes or brackets are removed. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
const NOT_IN_TITLES = /[\u0000-\u001f\u007f\u2028\u2029"'`“”‘’[\]()]/g

export const cleanTitle = (title: unknown): string =>
  typeof title === 'string' ? cut(oneLine(title.replace(NOT_IN_TITLES, ' ')).trim(), TITLE_MAX) : ''

/** Why the text cannot be sent as a task; null when it can. */
export const checkText = (text: unknown): string | null => {
  if (typeof text !== 'string' || text.trim() === '') return COORDINATOR_COPY.noText
  return Buffer.byteLength(text) > THREAD_TEXT_MAX_BYTES ? COORDINATOR_COPY.tooLong : null
}
