import { fields } from '@pelmoria/contract'
import { typedText } from '../approvals'

/** Every key that a call types into the terminal, in visible form: "⏎" for Enter, "^C" and so on for control keys. */
export const typedKeys = (input: unknown): string => {
  const keys = typedText(input)
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are the keys to show
    .replace(/[\x00-\x08\x0b-\x1f]/g, (key) => `^${String.fromCharCode(key.charCodeAt(0) + 64)}`)
    .replaceAll('\x7f', '^?')
    .replaceAll('\n', '⏎\n')
  return fields(input).enter === true ? `${keys}⏎` : keys
}

/** The text of the approval card: how often Enter is pressed, and every key. */
export const terminalAsk = (input: unknown): string => {
  const keys = typedKeys(input)
  const returns = typedText(input).split('\n').length - (fields(input).enter === true ? 0 : 1)
  const times = returns > 1 ? ` (${returns}번)` : ''
  return `터미널에 입력하${returns === 0 ? '기' : `고 Enter 누르기${times}`}\n${keys || '(빈 입력)'}`
}
