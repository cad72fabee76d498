import { fieldsOf, textField } from './tool-input'

export const TERMINAL_READ = 'mcp__pelmoria-terminal__terminal_read'
export const TERMINAL_TYPE = 'mcp__pelmoria-terminal__terminal_type'

/** The typed text with line breaks as the terminal sees them. */
export const typedText = (input: unknown): string => textField(input, 'text').replace(/\r\n?/g, '\n')

/** Nothing typed stays in the terminal's line, where the next call would add to it. */
export const endsLine = (input: unknown): boolean =>
  fieldsOf(input).enter === true || typedText(input).endsWith('\n')

/** The typed text is all that the shell gets: Enter ends it, and no key in it edits or completes the line. */
export const isWholeLine = (input: unknown): boolean =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are the keys in question
  fieldsOf(input).enter === true && !/[\x00-\x09\x0b-\x1f\x7f]/.test(typedText(input))
