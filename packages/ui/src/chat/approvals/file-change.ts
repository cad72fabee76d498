import { fields, records } from '@pelmoria/contract'
import { APPROVAL_COPY } from './texts'

/** One text of a file change, with its caption. */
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
  // With Codex and Gemini, a call of either tool may contain any of these fields.
  if (tool === 'Write' || tool === 'Edit') {
    return [[changeContent, content], [changeDiff, diff], ...replacement(input)]
  }
  if (tool === 'NotebookEdit') return [[changeContent, new_source]]
  return tool === 'MultiEdit' ? records(edits).flatMap(replacement) : []
}

/** The texts of a file change: the new content, the old and new text, or a diff. Empty if the call contains none. */
export const fileChange = (tool: string, input: unknown): ChangeText[] =>
  partsOf(tool, input).flatMap(([caption, text]) => (typeof text === 'string' ? [{ caption, text }] : []))
