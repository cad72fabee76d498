import { fields } from '@pelmoria/contract'
import { textField } from './tool-input'

export const TERMINAL_READ = 'mcp__pelmoria-terminal__terminal_read'
export const TERMINAL_TYPE = 'mcp__pelmoria-terminal__terminal_type'

/** The typed text with line breaks as the terminal sees them. */
export const typedText = (input: unknown): string => textField(input, 'text').replace(/\r\n?/g, '\n')

/** Whether the typed text ends with Enter. Otherwise the next call would add to the same line. */
export const endsLine = (input: unknown): boolean => {
  const line = fields(input).enter === true ? `${typedText(input)}\n` : typedText(input)
  return line.endsWith('\n') && !line.endsWith('\\\n')
}

/** Whether the text runs git or gh. They may run unasked and open a pager, whose keys can run any command. */
export const mayOpenPager = (text: string): boolean => /\b(?:git|gh)\b/.test(text.replace(/\\\n|['"\\]/g, ''))

/** Whether the typed text is one complete shell input that means the same to the shell as to the command rules. */
export const isWholeLine = (input: unknown, platform: NodeJS.Platform): boolean => {
  const text = typedText(input)
  // biome-ignore lint/suspicious/noControlCharactersInRegex: keys that edit or complete the line
  if (fields(input).enter !== true || /[\x00-\x09\x0b-\x1f\x7f]/.test(text)) return false
  // An earlier line may open a pager, which would read the later lines as keys.
  if (mayOpenPager(text.trimEnd().split('\n').slice(0, -1).join('\n'))) return false
  // PowerShell has other quotes and separators. At a prompt "!" repeats earlier commands.
  return platform === 'win32' ? /^[\p{L}\p{N}_ ./:=,-]*$/u.test(text) : !/![^\s=]/.test(text)
}
