import { codexUnsafe } from './agent-programs'
import { dropHarmlessRedirects } from './shell-words'

/** Where a command's name may begin: also in quotes and behind a path, as in bash -c 'rm -r x' and /bin/rm -r x. */
const START = /(?:^|[\s(`'"/\\])/
const END = /(?=[\s'"]|$)/
/** Options of git itself, such as the folder, stand before the subcommand. */
const GIT =
  /\bgit(?:\.exe)?(?:\s+(?:(?:-[Cc]|--git-dir|--work-tree)\s+(?:"[^"]*"|'[^']*'|[^\s"'])+|-(?![Cc]\s)\S+))*\s+/

const words = (...parts: RegExp[]) => new RegExp(parts.map((part) => part.source).join(''))
const anyCase = (...parts: RegExp[]) => new RegExp(words(...parts), 'i')

/** What keeps asking within one command; the second pattern, if any, must come somewhere after the first. */
const BASH_STILL_ASKS: readonly [command: RegExp, later?: RegExp][] = [
  // Long options may be shortened as long as they are the only ones that begin so.
  [words(START, /(?:sudo|su|doas|dd|mkfs(?:\.\w+)?|shutdown|reboot|halt|diskutil)/, END)],
  [words(START, /rm\b/), words(/\s(?:-(?=[a-zA-Z]*[rR])[a-zA-Z]+|--r[a-z]*)/, END)],
  [words(START, /(?:del|rd|rmdir)\b/), /\/[sS]/],
  [words(GIT, /push\b/), /\s(?:-[a-zA-Z]*f|--forc|--mirror|\+\S)/],
  [words(GIT, /reset\b/), /--ha/],
  [words(GIT, /clean\b/), /\s--?[a-zA-Z]*f/],
  [words(GIT, /branch\b/), /\s-[a-zA-Z]*D/],
  [/\b(?:npm|pnpm|yarn|bun)\b/, words(/\spublish/, END)],
  [/\bgh\s+(?:pr\s+merge|release\s+create|repo\s+(?:delete|archive))\b/],
  [/\bvercel\b/, /\s--prod\b/],
  [/\bwrangler\s+deploy\b/],
  [
    anyCase(START, /(?:Remove-Item|ri|rm|del|rmdir|rd)\b/),
    /\s-r(?:e(?:c(?:u(?:r(?:s(?:e)?)?)?)?)?)?(?![\w-])/i,
  ],
  [/\b(?:Invoke-Expression|iex)\b/i],
  [/\b(?:Stop-Computer|Restart-Computer|Format-Volume|Clear-Disk)\b/i],
  [anyCase(START, /(?:osascript|agent-desktop(?:\.exe)?|cliclick)/, END)],
  [/\b(?:System Events|UIAutomationClient|AutomationElement)\b/i],
  // The ways into the network daemon and the keys of the remote PCs.
  [/\b(?:network|vesper)\.sock\b|pelmoria-network-[0-9a-f]{16}|\/tmp\/pelmoria-network-\d/i],
  [
    /\b(?:dispatch-central|dispatch_(?:list|pair_code|answer|revoke|order|settle)|dispatch\.(?:key|db|lock))\b/i,
  ],
]

const PIPE_INTO_SHELL =
  /(?<!\|)\|&?\s*(?:(?:[\w.-]*\/)*(?:sudo|env|exec|command)\s+(?:-\S+\s+)*)*(?:[\w.-]*\/)*(?:sh|bash|zsh|pwsh|iex)(?![\w-])/

/** The same without a pipe: bash -c "$(curl …)" and bash <(curl …). */
const SHELL_RUNS_OUTPUT = /(?:^|[\s/(])(?:sh|bash|zsh)\s+(?:-\w+\s+)*["']?(?:[$<]\(|`)/

const asksWithin = (piece: string): boolean =>
  BASH_STILL_ASKS.some(([command, later]) => {
    const found = command.exec(piece)
    return found !== null && (!later || later.test(piece.slice(found.index + found[0].length)))
  })

/** Whether a command, of any shell, keeps asking in mode "auto": it destroys, sends out or takes control of the PC. */
export const bashStillAsks = (command: string): boolean => {
  const text = dropHarmlessRedirects(command.replace(/\\\r?\n/g, ''))
  // As written, since a path may need its backslashes, and as the program gets it: r\m "-rf" x.
  const readings = [text, text.replace(/['"\\]/g, '')]
  return (
    SHELL_RUNS_OUTPUT.test(text) ||
    readings.some((text) => PIPE_INTO_SHELL.test(text) || text.split(/[;&|]/).some(asksWithin)) ||
    codexUnsafe(command)
  )
}
