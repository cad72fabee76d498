import { fields, records } from '@pelmoria/contract'
import { APPROVAL_COPY } from './texts'

/** One text of a change to a file, with what it is. */
interface ChangeText {
  caption: string
  text: string
}

const { changeContent, changeDiff, changeOld, changeOldEverywhere, changeNew } = APPROVAL_COPY

const replacement = (edit: unknown): [string, unknown][] => {
  const { old_string, new_string, replace_all } = fields(edit)
  return [
    [replace_all ? changeOldEverywhere : changeOld, old_string],
    [changeNew, new_string],
  ]
}

const partsOf = (tool: string, input: unknown): [string, unknown][] => {
  const { content, diff, edits, new_source } = fields(input)
  // Codex and Gemini choose the form by what they know of a change, not by the tool.
  if (tool === 'Write' || tool === 'Edit') {
    return [[changeContent, content], [changeDiff, diff], ...replacement(input)]
  }
  if (tool === 'NotebookEdit') return [[changeContent, new_source]]
  return tool === 'MultiEdit' ? records(edits).flatMap(replacement) : []
}

/** What a tool would write into a file: the new text, old and new, or a diff. Nothing for a call that does not tell. */
export const fileChange = (tool: string, input: unknown): ChangeText[] =>
  partsOf(tool, input).flatMap(([caption, text]) => (typeof text === 'string' ? [{ caption, text }] : []))
