import { clip, fields, oneLine, visibleOnly } from '@pelmoria/contract'
import { TRUST_COPY } from './texts'

/** Something that a folder's settings do without asking: its name for the person, and its value in the settings. */
export type Act = [name: string, value: unknown]

/** Longer commands are cut on the card, with a mark that shows it. */
const LINE_MAX = 1000

const SECRET_NAME = /key|token|secret|password|authorization/i
/** Matches a token, but neither an address nor a command with arguments. */
const SECRET_VALUE = /^(?:(?:Bearer|Basic) )?[\w+=.~-]{16,}$/

const withoutSecret = (name: string, value: unknown): unknown =>
  typeof value === 'string' && SECRET_NAME.test(name) && SECRET_VALUE.test(value)
    ? `${value.slice(0, 4)}…`
    : value

/** The value as a text. Plain strings are shown whole, except tokens in environment variables. */
const valueText = (name: string, value: unknown): string => {
  if (typeof value === 'string') {
    return name.startsWith(TRUST_COPY.variable('')) ? String(withoutSecret(name, value)) : value
  }
  const { type: _type, timeout: _timeout, command, url, args, ...more } = fields(value)
  const main = command ?? url
  if (typeof main !== 'string') return JSON.stringify(value, withoutSecret) ?? ''
  // Also show the other fields, which may be just as important as the command.
  const rest = Object.keys(more).length > 0 ? [JSON.stringify(more, withoutSecret)] : []
  return [main, ...[args ?? []].flat(), ...rest].join(' ')
}

/** The line on the card. It contains no invisible characters and no line breaks that could fake another line. */
export const actLine = ([name, value]: Act): string =>
  oneLine(visibleOnly(clip(`${name}: ${valueText(name, value)}`, LINE_MAX))).trim()
