export const DOCS_DIR = '.pelmoria/docs'
export const DOC_MAX_BYTES = 1024 * 1024

export const WORK_KINDS = ['board', 'sheet', 'timeline'] as const
export type WorkKind = (typeof WORK_KINDS)[number]

export const WORK_DIR: Record<WorkKind, string> = {
  board: '.pelmoria/boards',
  sheet: '.pelmoria/sheets',
  timeline: '.pelmoria/timelines',
}
export const WORK_MAX_BYTES = 1024 * 1024

/** The JSON of a work file. Indented, unless the indentation would make it too large to save. */
export const workText = (content: unknown): string => {
  const text = `${JSON.stringify(content, null, 2)}\n`
  return new TextEncoder().encode(text).length > WORK_MAX_BYTES ? JSON.stringify(content) : text
}

/** Matches the changed files that the application itself can display. */
export const VIEWABLE_FILE = /\.(md|markdown|txt)$/i

/** A stored whiteboard, sheet or timeline. */
export interface WorkFile {
  name: string
  text: string
  /** The file's modification time in whole milliseconds. A save sends it as `base`. */
  updatedAt: number
}

export interface DocFile {
  name: string
  markdown: string
  updatedAt: number
}

/** A text file that the conversation's agent wrote. */
export interface ChangedFile {
  path: string
  text: string
  updatedAt: number
}

/** The result of a save. With `conflict` nothing was written, and the result is the current file. */
export type Saved<T> = T & { conflict?: true }
