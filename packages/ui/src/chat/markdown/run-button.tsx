import { runLang } from '@pelmoria/contract'
import { createContext, useContext } from 'react'
import { Button, PlayIcon } from '../../kit'
import { MARKDOWN_COPY } from './texts'

export type RunCode = (code: string, lang: string) => void

/** Null where code cannot be run: away from the PC, or in a text that is not the agent's. */
export const RunCodeContext = createContext<RunCode | null>(null)

export const RunButton = ({ code, lang }: { code: string; lang: string }) => {
  const run = useContext(RunCodeContext)
  if (!run || !runLang(lang)) return null
  const label = MARKDOWN_COPY.runInTerminal
  return (
    <Button variant="ghost" size="sm" aria-label={label} title={label} onClick={() => run(code, lang)}>
      <PlayIcon size={14} />
      {MARKDOWN_COPY.run}
    </Button>
  )
}
