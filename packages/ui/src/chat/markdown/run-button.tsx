import { runLang } from '@pelmoria/contract'
import { createContext, useContext } from 'react'
import { Button, PlayIcon } from '../../kit'
import { MARKDOWN_COPY } from './texts'

export type RunCode = (code: string, lang: string) => void

/** Null where code cannot be run: away from the PC, or in a text that is not the agent's. */
export const RunCodeContext = createContext<RunCode | null>(null)

const PROMPT = /^\s*\$\s+/

/** What a block shows being typed: where lines begin with a prompt, the others are what the commands said. */
export const commandsOf = (code: string): string => {
  const lines = code.split('\n')
  if (!lines.some((line) => PROMPT.test(line))) return code
  let goesOn = false
  const typed = lines.filter((line) => {
    const isTyped = goesOn || PROMPT.test(line)
    goesOn = isTyped && line.endsWith('\\')
    return isTyped
  })
  return typed.map((line) => line.replace(PROMPT, '')).join('\n')
}

export const RunButton = ({ code, lang }: { code: string; lang: string }) => {
  const run = useContext(RunCodeContext)
  if (!run || !runLang(lang)) return null
  const label = MARKDOWN_COPY.runInTerminal
  return (
    <Button
      variant="ghost"
      size="sm"
      aria-label={label}
      title={label}
      onClick={() => run(commandsOf(code), lang)}
    >
      <PlayIcon size={14} />
      {MARKDOWN_COPY.run}
    </Button>
  )
}
