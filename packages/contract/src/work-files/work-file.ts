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

/** The text of a work file: indented, unless that alone would make it too large to be saved. */
export const workText = (content: unknown): string => {
  const text = `${JSON.stringify(content, null, 2)}\n`
  return new TextEncoder().encode(text).length > WORK_MAX_BYTES ? JSON.stringify(content) : text
}

/** The changed files that the application shows itself. */
export const VIEWABLE_FILE = /\.(md|markdown|txt)$/i

/** A whiteboard, sheet or timeline as it is stored. */
export interface WorkFile {
  name: string
  text: string
  /** The file's modification time in whole milliseconds: the version that a save names as its `base`. */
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

/** A save's answer. With `conflict` nothing was written, and the answer holds what the file is now. */
export type Saved<T> = T & { conflict?: true }
