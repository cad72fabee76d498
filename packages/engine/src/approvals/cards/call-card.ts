import { plainName } from '@pelmoria/contract'
import { textField, writtenPath } from '../check/tool-input'
import { READ_TOOLS, SHELL_TOOLS, WRITE_TOOLS } from '../check/tool-names'
import type { CardPlace, OwnTools } from '../own-tools'
import { toolSummary } from './tool-summary'

export interface CardSources extends CardPlace {
  kind: string
  ownTools: OwnTools
}

/** The text of a call's card: one line that names the call, then the details that the person needs to decide. */
export const callCard = (tool: string, input: unknown, sources: CardSources): string => {
  const own = sources.ownTools.find(tool, input)
  if (own?.card) return own.card(input, sources)
  const line = toolSummary(sources.ownTools)(tool, input)
  const more = own ? own.more?.(input, sources) : moreLines(tool, input, line, sources)
  return [line, ...(more ?? [])].filter(Boolean).join('\n')
}

const moreLines = (
  tool: string,
  input: unknown,
  line: string,
  { cwd, kind }: CardSources,
): (string | null)[] => {
  if (tool === 'ExitPlanMode') return [textField(input, 'plan').trim()]
  if (tool === 'Workflow') return [textField(input, 'script').trim()]
  if (SHELL_TOOLS.includes(tool)) {
    const command = textField(input, 'command')
    const folder = textField(input, 'cwd')
    return [
      // The other people in a room see only this text, so it must contain the whole command.
      kind === 'room' && !line.endsWith(command) ? command : null,
      // In another folder the same command acts on other files.
      folder && folder !== cwd ? `폴더: ${plainName(folder)}` : null,
    ]
  }
  // Others in a room see only this text, and the line above has only the file's name.
  return kind === 'room' && [...READ_TOOLS, ...WRITE_TOOLS].includes(tool) ? [writtenPath(input)] : []
}
