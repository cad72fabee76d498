// Builds commands that run a script on macOS or Windows.
import type { Command } from './system-programs'

/**
 * Shows a dialog. The script activates itself first, since the dialog would otherwise open behind the browser's
 * windows.
 */
export const appleScript = (line: string, ...args: string[]): Command => [
  'osascript',
  ...['on run argv', 'try', 'activate', 'end try', line, 'end run'].flatMap((part) => ['-e', part]),
  ...args,
]

/** The command that runs JavaScript with access to the classes of macOS. */
export const macScript = (script: string, ...args: string[]): Command => [
  'osascript',
  '-l',
  'JavaScript',
  '-e',
  script,
  ...args,
]

export const powerShell = (script: string): Command => {
  const whole = `[Console]::OutputEncoding = [Text.Encoding]::UTF8; Add-Type -AssemblyName System.Windows.Forms; ${script}`
  return [
    'powershell.exe',
    '-NoProfile',
    '-STA',
    '-EncodedCommand',
    Buffer.from(whole, 'utf16le').toString('base64'),
  ]
}

/** Quotes a text for PowerShell, which treats typographic single quotation marks like plain ones. */
export const quote = (text: string): string => `'${text.replace(/['\u2018-\u201b]/g, '$&$&')}'`
