import { fields } from '@pelmoria/contract'
import { typedText } from '../check/terminal-typing'

/** Every key that a call types into the terminal, made visible: "⏎" for Enter, "^C" for the control keys. */
export const typedKeys = (input: unknown): string => {
  const keys = typedText(input)
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are the keys to show
    .replace(/[\x00-\x08\x0b-\x1f]/g, (key) => `^${String.fromCharCode(key.charCodeAt(0) + 64)}`)
    .replaceAll('\x7f', '^?')
    .replaceAll('\n', '⏎\n')
  return fields(input).enter === true ? `${keys}⏎` : keys
}
