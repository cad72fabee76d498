import { type Fields, fields, records, text } from '@pelmoria/contract'
import type { ToolCall } from '../command-call'

/** A file that a change touches. Every `kind` other than "add" and "delete" counts as an edit. */
export interface FileEntry {
  path: string
  kind: string
  /** The changed text, to show on the approval card. */
  texts?: Fields
}

/** Codex sends the whole text of a file that it adds or deletes, and a unified diff of any other. */
const textsOf = (kind: string, textOrDiff: unknown): Fields | undefined => {
  if (typeof textOrDiff !== 'string') return undefined
  if (kind === 'add') return { content: textOrDiff }
  return kind === 'delete' ? { old_string: textOrDiff, new_string: '' } : { diff: textOrDiff }
}

/** The file of one change, and its new path if the change moves it. */
const changedFiles = (path: string, change: unknown, diff?: unknown): FileEntry[] => {
  const { type, move_path, movePath, content, unified_diff } = fields(change)
  const destination = text(move_path) ?? text(movePath)
  const kind = text(change) ?? text(type) ?? 'update'
  const file = { path, kind, texts: textsOf(kind, diff ?? unified_diff ?? content) }
  return destination ? [file, { ...file, path: destination, kind: 'add' }] : [file]
}

/** The files of a "fileChange" item. `complete` is false if it does not name them all. */
export const itemFiles = ({ changes }: Fields): { files: FileEntry[]; complete: boolean } => {
  const listed = records(changes)
  return {
    files: listed.flatMap(({ path, kind, diff }) =>
      text(path) ? changedFiles(path as string, kind, diff) : [],
    ),
    complete: listed.every(({ path }) => text(path)),
  }
}

/** The files that an approval request lists. Some requests only refer to a "fileChange" item instead. */
export const requestFiles = (fileChanges: unknown): FileEntry[] =>
  Object.entries(fields(fileChanges)).flatMap(([path, change]) => changedFiles(path, change))

export const fileCall = ({ path, kind, texts }: FileEntry): ToolCall => ({
  tool: kind === 'add' ? 'Write' : 'Edit',
  input: { file_path: path, ...(kind === 'delete' && { deleted: true }), ...texts },
})
