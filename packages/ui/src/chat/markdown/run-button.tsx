import { runLang } from '@pelmoria/contract'
import { createContext, type MouseEvent, useContext } from 'react'
import { Button, mayTakeFocus, PlayIcon } from '../../kit'
import { MARKDOWN_COPY } from './texts'

/** Types the code into the terminal. May return a promise, which settles when that is done. */
export type RunCode = (code: string, lang: string) => unknown

/** Null where code cannot be run: away from the PC, or in a text that is not the agent's. */
export const RunCodeContext = createContext<RunCode | null>(null)

const PROMPT = /^\s*\$\s+/
/** The prompt in front of the second and further lines of a command. */
const SECOND_PROMPT = /^> ?/
const HERE_DOCUMENT = /(?<!<)<<-?\s*["'\\]?([^\s"'\\;|&<>()]+)/g

/** The lines of the here-documents that begin in a line, including their end marks. */
const hereDocuments = (line: string, next: string[]): string[] => {
  let count = 0
  for (const [, mark] of line.matchAll(HERE_DOCUMENT)) {
    const isEnd = (text: string, at: number) => at >= count && text.replace(SECOND_PROMPT, '').trim() === mark
    count = next.findIndex(isEnd) + 1 || count // without an end mark it was something else, such as a bit shift
  }
  const lines = next.slice(0, count)
  const hasPrompts = lines.every((text) => SECOND_PROMPT.test(text))
  return hasPrompts ? lines.map((text) => text.replace(SECOND_PROMPT, '')) : lines
}

/** The commands in a code block. If some lines begin with a prompt, the others are output and are left out. */
export const commandsOf = (code: string): string => {
  const lines = code.split('\n')
  const typed: string[] = []
  let isContinued = false
  for (let at = 0; at < lines.length; at++) {
    const line = lines[at] ?? ''
    const document = hereDocuments(line, lines.slice(at + 1))
    at += document.length
    const isTyped: boolean = isContinued || PROMPT.test(line)
    if (isTyped) typed.push(line.replace(isContinued ? SECOND_PROMPT : PROMPT, ''), ...document)
    isContinued = isTyped && line.endsWith('\\')
  }
  return typed.length > 0 ? typed.join('\n') : code
}

export const RunButton = ({ code, lang }: { code: string; lang: string }) => {
  const run = useContext(RunCodeContext)
  if (!run || !runLang(lang)) return null
  const label = MARKDOWN_COPY.runInTerminal
  const press = async (event: MouseEvent<HTMLElement>) => {
    const conversation = event.currentTarget.closest('[data-conversation]')
    getSelection()?.empty() // while text is selected, the terminal would not take the focus
    await run(commandsOf(code), lang)
    // The command may ask for input. A terminal that opens only now takes the focus itself.
    const shell = conversation?.querySelector<HTMLElement>('[data-rail-tab=terminal] textarea')
    setTimeout(() => mayTakeFocus() && shell?.focus()) // after the press has given the keys to the message box
  }
  return (
    <Button variant="ghost" size="sm" aria-label={label} title={label} data-opens="terminal" onClick={press}>
      <PlayIcon size={14} />
      {MARKDOWN_COPY.run}
    </Button>
  )
}
