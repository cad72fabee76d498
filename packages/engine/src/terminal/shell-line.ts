import { plainName } from '@pelmoria/contract'
import { cut } from '../core'
import type { Pty } from './pty'
import { lastLines } from './screen-text'
import { TERMINAL_COPY } from './texts'

/**
 * The shell starts (h) or ends (l) reading a line (mode 2004), or a program opens or closes the alternate screen
 * (1049).
 */
// biome-ignore lint/suspicious/noControlCharactersInRegex: it begins with an escape
const SWITCHES = /\x1b\[\?(2004|1049)([hl])/g
const LINE_END = '\x1b[?2004l'
/** Output can be cut within a mode switch. At most this many characters of it are then in the earlier part. */
const SPLIT = 7

/** Input that the terminal itself sends: answers to a program's queries, and changes of the focus. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: it begins with an escape
const NOT_TYPED = /^\x1b(?:[P\]].|\[(?:[IO]$|[?>]|[\d;]+[nR]$))/

/** Return, or Ctrl+C, which discards the line. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the keys
const ENDS_LINE = /[\r\x03]$/
/** In line mode, Ctrl+D, Ctrl+U, Ctrl+Z and Ctrl+\ also send or discard the buffered line. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the keys
const ENDS_BUFFERED_LINE = /[\r\x03\x04\x15\x1a\x1c]$/

/** What shells print before the next line of an unfinished command. zsh names what is still open. */
const CONTINUATION_PROMPT =
  /^(?:(?:array|always|brace(?:param)?|case|cmd(?:and|or|subst)|cond|cursh|elif(?:-then)?|else|(?:err)?pipe|for(?:each)?|function|heredocd?|if|math(?:subst)?|[bd]?quote|repeat|select|subsh|then|until|while) ?)*(?:>>?|∙)$/
const POWERSHELL_PROMPT = /\bPS \S.*>$/
/** How much of the newest output is searched for the prompt. Longer than any line. */
const LINE_MAX = 4000
/** Limits the length of a program's name, which can be any text. */
const NAME_MAX = 30

/** Whether the shell itself is in the foreground, and no program. Always true on Windows, where it is unknown. */
const isShellInFront = ({ pid, foreground }: Pty): boolean =>
  process.platform === 'win32' || foreground === pid

/** Tracks whether the shell's input line is empty, from what is typed and printed. */
export class ShellLine {
  /** Whether the line contains typed text, to which further typing would be added. */
  private hasTypedText = false
  /**
   * Whether the shell is reading a line and will report its end. Until that report, Return may only have picked an
   * entry of a menu.
   */
  private willReportLineEnd = false
  /** Whether the shell has read its keys one by one, as for editing a line. */
  private readsSingleKeys = false
  private fullScreen = false

  constructor(private readonly pty: Pty) {}

  /** Records typed keys. Call this before they are sent to the shell. */
  typed(data: string): void {
    if (NOT_TYPED.test(data)) return
    if (this.pty.inLineMode) {
      // Keys that a running program does not read become the shell's next line.
      this.hasTypedText = !ENDS_BUFFERED_LINE.test(data)
    } else if (isShellInFront(this.pty)) {
      this.readsSingleKeys = true
      this.hasTypedText = this.willReportLineEnd || !ENDS_LINE.test(data)
    }
  }

  /**
   * Reads the mode switches in new output. `before` is the earlier output, since a switch may be split between the two.
   */
  printed(data: string, before: string): void {
    for (const [, mode, how] of (before.slice(-SPLIT) + data).matchAll(SWITCHES)) {
      if (mode === '1049') this.fullScreen = how === 'h'
      else this.willReportLineEnd = how === 'h'
      if (mode === '2004' && how === 'l') this.hasTypedText = false
    }
  }

  /** What would receive a line typed now, such as a running program. Null when the shell would run it as a command. */
  holder(output: string): string | null {
    const { pty } = this
    // Read up to two lines after the last command line: the second line of a two-line prompt, if read alone, may look
    // like the prompt of an unfinished command.
    const lineEnd = output.lastIndexOf(LINE_END)
    const newest = output.slice(Math.max(0, lineEnd, output.length - LINE_MAX))
    const shown = lastLines(newest, lineEnd < 0 ? 1 : 2, LINE_MAX).trim()
    if (process.platform === 'win32') return POWERSHELL_PROMPT.test(shown) ? null : TERMINAL_COPY.held
    if (this.fullScreen || !isShellInFront(pty)) {
      const name = cut(plainName(pty.program), NAME_MAX)
      return name ? TERMINAL_COPY.heldByProgram(name) : TERMINAL_COPY.held
    }
    if (this.hasTypedText || CONTINUATION_PROMPT.test(shown)) return TERMINAL_COPY.heldByLine
    // While it edits a line, the shell reads single keys. In line mode, a built-in command such as `read` waits for
    // input.
    return this.readsSingleKeys && pty.inLineMode ? TERMINAL_COPY.held : null
  }
}
