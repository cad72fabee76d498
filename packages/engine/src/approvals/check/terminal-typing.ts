import { fields } from '@pelmoria/contract'
import { textField } from './tool-input'

export const TERMINAL_READ = 'mcp__pelmoria-terminal__terminal_read'
export const TERMINAL_TYPE = 'mcp__pelmoria-terminal__terminal_type'

/** The typed text with line breaks as the terminal sees them. */
export const typedText = (input: unknown): string => textField(input, 'text').replace(/\r\n?/g, '\n')

/** Nothing typed stays in the terminal's line, where the next call would add to it. */
export const endsLine = (input: unknown): boolean => {
  const line = fields(input).enter === true ? `${typedText(input)}\n` : typedText(input)
  return line.endsWith('\n') && !line.endsWith('\\\n')
}

/** Of the programs that run unasked, these open a pager, whose keys can run any command. */
export const mayOpenPager = (text: string): boolean => /\b(?:git|gh)\b/.test(text.replace(/\\\n|['"\\]/g, ''))

/** The typed text is all that the shell gets, and means the same to it as to the rules for commands. */
export const isWholeLine = (input: unknown, platform: NodeJS.Platform): boolean => {
  const text = typedText(input)
  // biome-ignore lint/suspicious/noControlCharactersInRegex: keys that edit or complete the line
  if (fields(input).enter !== true || /[\x00-\x09\x0b-\x1f\x7f]/.test(text)) return false
  if (mayOpenPager(text.trimEnd().split('\n').slice(0, -1).join('\n'))) return false // it would get the later lines
  // PowerShell has quotes and separators of its own, and at a prompt "!" brings back earlier commands.
  return platform === 'win32' ? /^[\p{L}\p{N}_ ./:=,-]*$/u.test(text) : !/![^\s=]/.test(text)
}
