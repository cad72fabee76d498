import type { DesignFrame, FrameRegion } from './design-frame'

export const MAX_BATCH_EDITS = 200
export const MAX_EDIT_TEXT = 10_000
export const MAX_COMMENT_TEXT = 2000
export const MAX_SLIDE_NOTES = 4000

/** The largest offset or size, in pixels. */
export const MAX_PX = 20_000

/** The CSS properties that a style edit may set. */
export const STYLE_KEYS = [
  'font-size',
  'font-weight',
  'font-style',
  'text-align',
  'line-height',
  'letter-spacing',
  'color',
  'left',
  'top',
  'width',
  'height',
] as const

export type StyleKey = (typeof STYLE_KEYS)[number]
export type StyleEdit = Partial<Record<StyleKey, string>>

/** Adds a comment on the element or on a region, changes one, or removes one. */
export type CommentEdit =
  | { text: string }
  | { region: FrameRegion; text: string }
  | { update: string; text: string }
  | { remove: string }

/** Stands for a typed line break in an element whose style collapses "\n" to a space. */
export const TYPED_BREAK = '\u2028'

export type EditRecord =
  | { text: string }
  | { move: { x: number; y: number } }
  | { size: { w: number; h: number } }
  | { style: StyleEdit }
  | { src: string }
  | { notes: string }
  | { comment: CommentEdit }

export interface DesignEdit {
  /**
   * The `AT_ATTR` value of the element. Ignored for notes, for a comment on a region, and to change or remove a
   * comment.
   */
  at: number
  edit: EditRecord
}

export interface FrameEditResult {
  /** Null when the file can no longer be read. */
  frame: DesignFrame | null
  /** The base was stale: nothing was written, and `frame` is the file as it is now. */
  conflict?: true
}

export interface FrameUndoResult {
  frame: DesignFrame | null
  undone: boolean
}

export interface FrameRedoResult {
  frame: DesignFrame | null
  redone: boolean
}
