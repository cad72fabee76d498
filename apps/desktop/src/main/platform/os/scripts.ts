// Commands that run a script of macOS or Windows.
import type { Command } from './system-programs'

/** Shows a dialog. It would open behind the browser's windows if the script did not come forward first. */
export const appleScript = (line: string, ...args: string[]): Command => [
  'osascript',
  ...['on run argv', 'try', 'activate', 'end try', line, 'end run'].flatMap((part) => ['-e', part]),
  ...args,
]

/** JavaScript that can reach the system's own classes. */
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

/** PowerShell takes typographic quotation marks for plain ones. */
export const quoted = (text: string): string => `'${text.replace(/['\u2018-\u201b]/g, '$&$&')}'`
