/*
 * Gives an agent two tools for the shell of one conversation: one returns the newest screen text,
 * the other types into the shell. TERMINAL_SERVER describes how each call is shown and approved,
 * and terminalMcpFor builds the tools bound to one session key, so the tool names must stay the
 * same in both. Typing returns no output, so the agent sees the effect only through a later read.
 */
import { clip } from '../core'
import { type OwnServer, toolServer, toolText } from '../tool-servers'
import { lastLines } from './screen-text'
import type { TerminalShells } from './terminal-shells'
import { READ_COPY, TERMINAL_INSTRUCTIONS, TYPE_COPY } from './texts'
import { terminalAsk, typedKeys } from './typed-keys'

const DEFAULT_LINES = 200
const MAX_LINES = 2000
const MAX_CHARS = 12_000

export const TERMINAL_SERVER: OwnServer = {
  name: 'pelmoria-terminal',
  tools: {
    terminal_read: ({ lines }) => ({
      line: `터미널 화면 읽기 · 최근 ${typeof lines === 'number' ? lines : DEFAULT_LINES}줄`,
      unasked: 'never',
    }),
    terminal_type: {
      // typedKeys writes each Return as "⏎\n"; turning the newline into a space keeps the log
      // entry on one line, so "a\nb" shows as "a⏎ b".
      line: (input) => `터미널에 입력 · ${clip(typedKeys(input).replaceAll('\n', ' '), 400)}`,
      unasked: 'never',
      card: terminalAsk,
    },
  },
}

/** The tool server with which an agent reads and types in its conversation's main shell. */
export const terminalMcpFor = (shells: TerminalShells, sessionKey: string, cwd: () => string) => {
  const read = async ({ lines = DEFAULT_LINES }: { lines?: number }) => {
    const screen = shells.screen(sessionKey)
    if (!screen) return toolText(READ_COPY.none)
    // Uses || because an empty string must also give way to the note; ?? would return a blank
    // result.
    const text = lastLines(screen.scrollback, lines, MAX_CHARS) || READ_COPY.empty
    return toolText(screen.exited ? `${text}\n${READ_COPY.ended}` : text)
  }

  const type = async ({ text, enter = false }: { text: string; enter?: boolean }) => {
    // cwd is called for each typing, so the folder is the current one and not that of the time
    // when the tools were built.
    const { exited, scrollback } = await shells.type(sessionKey, cwd(), text, enter)
    // A shell that has already exited when typing returns counts as a failed start, and whatever
    // it printed becomes the reason.
    if (exited) return toolText(TYPE_COPY.failed(scrollback.trim()), true)
    return toolText(enter ? TYPE_COPY.entered : TYPE_COPY.typed)
  }

  return toolServer(TERMINAL_SERVER.name, TERMINAL_INSTRUCTIONS, ({ tool, z }) => {
    // Refuses 0, fractions and numbers above 2000 before `read` runs. An omitted value stays
    // undefined, and the default in `read` makes it 200.
    const lines = z.number().int().min(1).max(MAX_LINES).optional().describe(READ_COPY.lines(DEFAULT_LINES))
    const text = z.string().describe(TYPE_COPY.text)
    const enter = z.boolean().optional().describe(TYPE_COPY.enter)
    return [
      tool('terminal_read', READ_COPY.description, { lines }, read),
      tool('terminal_type', TYPE_COPY.description, { text, enter }, type),
    ]
  })
}
