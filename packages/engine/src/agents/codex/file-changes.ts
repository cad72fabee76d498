import { type Fields, fields, records, text } from '@pelmoria/contract'
import type { ToolCall } from '../command-call'

/** A file that a change touches; only the kind "add" makes a difference. */
export interface FileEntry {
  path: string
  kind: string
}

/** The file of one change, and where the change moves it. */
const changedFiles = (path: string, change: unknown): FileEntry[] => {
  const { type, move_path, movePath } = fields(change)
  const destination = text(move_path) ?? text(movePath)
  const file = { path, kind: text(change) ?? text(type) ?? 'update' }
  return destination ? [file, { path: destination, kind: 'add' }] : [file]
}

/** The files of a file-change item. `complete` is false when it does not name them all. */
export const itemFiles = ({ changes }: Fields): { files: FileEntry[]; complete: boolean } => {
  const listed = records(changes)
  return {
    files: listed.flatMap(({ path, kind }) => (text(path) ? changedFiles(path as string, kind) : [])),
    complete: listed.every(({ path }) => text(path)),
  }
}

/** The files that a request lists by itself. */
export const requestFiles = (fileChanges: unknown): FileEntry[] =>
  Object.entries(fields(fileChanges)).flatMap(([path, change]) => changedFiles(path, change))

export const fileCall = ({ path, kind }: FileEntry): ToolCall => ({
  tool: kind === 'add' ? 'Write' : 'Edit',
  input: { file_path: path },
})
