import { clip, fields, oneLine, visibleOnly } from '@pelmoria/contract'
import { TRUST_COPY } from './texts'

/** One thing that settings do by themselves: what the person calls it, and how the settings say it. */
export type Act = [what: string, how: unknown]

/** So much of a command fits on a card, and the reader sees when there is more. */
const LINE_MAX = 1000

const SECRET_NAME = /key|token|secret|password|authorization/i
/** Neither an address nor a command with its arguments. */
const SECRET_VALUE = /^(?:(?:Bearer|Basic) )?[\w+=.~-]{16,}$/

const withoutSecret = (name: string, value: unknown): unknown =>
  typeof value === 'string' && SECRET_NAME.test(name) && SECRET_VALUE.test(value)
    ? `${value.slice(0, 4)}…`
    : value

const plain = (what: string, how: unknown): string => {
  if (typeof how === 'string') {
    return what.startsWith(TRUST_COPY.variable('')) ? String(withoutSecret(what, how)) : how
  }
  const { type: _type, timeout: _timeout, command, url, args, ...more } = fields(how)
  const main = command ?? url
  if (typeof main !== 'string') return JSON.stringify(how, withoutSecret) ?? ''
  // What stands beside a command may matter as much.
  const rest = Object.keys(more).length > 0 ? [JSON.stringify(more, withoutSecret)] : []
  return [main, ...[args ?? []].flat(), ...rest].join(' ')
}

/** The line on the card. Nothing in it can hide, or pass for another line. */
export const actLine = ([what, how]: Act): string =>
  oneLine(visibleOnly(clip(`${what}: ${plain(what, how)}`, LINE_MAX))).trim()
