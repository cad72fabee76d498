import { cut } from '../../core'
import { firstLine, textField } from '../check/tool-input'

const TARGET_FIELDS =
  'query q search subject title name to recipient url path file_path prompt text message id'.split(' ')

/** What the call acts on: the first field of `TARGET_FIELDS` that is filled in. */
export const toolTarget = (input: unknown): string | null => {
  const value = TARGET_FIELDS.map((field) => textField(input, field).trim()).find((text) => text !== '')
  if (value === undefined) return null
  const line = firstLine(value)
  return line.length > 60 ? `${cut(line, 59)}…` : line
}

export const withDetail = (what: string, detail: string): string => (detail ? `${what} · ${detail}` : what)

/** The line for a question that the agent asks the person. */
export const askedLine = (input: unknown): string => `나에게 묻기 · ${cut(textField(input, 'question'), 60)}`

export const withTarget =
  (what: string) =>
  (input: unknown): string =>
    withDetail(what, toolTarget(input) ?? '')
