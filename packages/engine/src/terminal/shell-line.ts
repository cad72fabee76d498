import { plainName } from '@pelmoria/contract'
import { cut } from '../core'
import type { Pty } from './pty'
import { lastLines } from './screen-text'
import { TERMINAL_COPY } from './texts'

/** The shell begins (h) and ends (l) to read a line, or a program takes and leaves the whole screen. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: it begins with an escape
const SWITCHES = /\x1b\[\?(2004|1049)([hl])/g
const LINE_END = '\x1b[?2004l'
/** So much of a switch may have come with the output before. */
const SPLIT = 7

/** What the terminal itself sends: answers to a program's questions, and whether it has the focus. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: it begins with an escape
const NOT_TYPED = /^\x1b(?:[P\]].|\[(?:[IO]$|[?>]|[\d;]+[nR]$))/

/** With a Return, or given up by Ctrl+C. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the keys
const ENDS_LINE = /[\r\x03]$/
/** The system also hands over or drops its gathered line at Ctrl+D, U, Z and \\. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the keys
const ENDS_GATHERED = /[\r\x03\x04\x15\x1a\x1c]$/

/** What shells show in place of their prompt while a command goes on; zsh names what is still open. */
const CONTINUES =
  /^(?:(?:array|always|brace(?:param)?|case|cmd(?:and|or|subst)|cond|cursh|elif(?:-then)?|else|(?:err)?pipe|for(?:each)?|function|heredocd?|if|math(?:subst)?|[bd]?quote|repeat|select|subsh|then|until|while) ?)*(?:>>?|∙)$/
const POWERSHELL_PROMPT = /\bPS \S.*>$/
/** Of the newest output; more than a line has. */
const LINE_MAX = 4000
/** Programs may call themselves anything. */
const NAME_MAX = 30

/** Whether the shell itself is in front, and no program in it. Windows does not tell. */
const inFront = ({ pid, foreground }: Pty): boolean => process.platform === 'win32' || foreground === pid

/** Follows what a shell's line holds, by what is typed and printed. */
export class ShellLine {
  /** It holds typed text, to which further typing would be added. */
  private begun = false
  /** The shell reads a line, and will tell when it ends. Many a Return only picks something for the line. */
  private tells = false
  /** The shell has read its keys one by one. */
  private edits = false
  private fullScreen = false

  constructor(private readonly pty: Pty) {}

  /** Before the keys reach the shell. */
  typed(data: string): void {
    if (NOT_TYPED.test(data)) return
    if (this.pty.gathersLines) {
      // What a running program does not read of them is the shell's next line.
      this.begun = !ENDS_GATHERED.test(data)
    } else if (inFront(this.pty)) {
      this.edits = true
      this.begun = this.tells || !ENDS_LINE.test(data)
    }
  }

  printed(data: string, before: string): void {
    for (const [, mode, how] of (before.slice(-SPLIT) + data).matchAll(SWITCHES)) {
      if (mode === '1049') this.fullScreen = how === 'h'
      else this.tells = how === 'h'
      if (mode === '2004' && how === 'l') this.begun = false
    }
  }

  /** Who would get a line typed now. Null when it would be a command of its own, as far as is known. */
  holder(output: string): string | null {
    const { pty } = this
    // Many a prompt has two lines, of which the second one looks like that of a command that goes on.
    const lineEnd = output.lastIndexOf(LINE_END)
    const newest = output.slice(Math.max(0, lineEnd, output.length - LINE_MAX))
    const shown = lastLines(newest, lineEnd < 0 ? 1 : 2, LINE_MAX).trim()
    if (process.platform === 'win32') return POWERSHELL_PROMPT.test(shown) ? null : TERMINAL_COPY.held
    if (this.fullScreen || !inFront(pty)) {
      const name = cut(plainName(pty.program), NAME_MAX)
      return name ? TERMINAL_COPY.heldByProgram(name) : TERMINAL_COPY.held
    }
    if (this.begun || CONTINUES.test(shown)) return TERMINAL_COPY.heldByLine
    // A command of the shell's own asks something.
    return this.edits && pty.gathersLines ? TERMINAL_COPY.held : null
  }
}
