import { isDeviceName } from '@pelmoria/contract'
import { str } from './params'

const PLAIN = /^[\p{L}\p{N}_\- ]+$/u

/** The trimmed name if it is a valid file name on every system and has at most `max` letters. */
export const plainName = (raw: unknown, max: number): string | undefined => {
  const name = str(raw).trim()
  return PLAIN.test(name) && [...name].length <= max && !isDeviceName(name) ? name : undefined
}

/** The file name of a document that pictures can be put into. */
export const imageDocName = (raw: unknown): string | undefined => {
  const name = plainName(str(raw).trim().replace(/\.md$/i, ''), 80)
  return name && `${name}.md`
}
