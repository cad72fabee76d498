import type { DesignEdit, FrameEditResult, FrameRedoResult, FrameUndoResult } from './design-edit'
import type { DesignAsset, DesignFrame } from './design-frame'

export interface FrameListing {
  /** The folder's absolute path. */
  dir: string
  frames: DesignFrame[]
  /** How many frame files are not among them: there are too many, or they are too large. */
  left?: number
  /** For each frame, a mark of its `html`. */
  marks?: string[]
}

interface FrameFileParams {
  sessionKey: string
  name: string
}

export interface DesignMethods {
  /**
   * Creates the design folder, and watches it and the design system for this conversation. A page whose mark is among
   * `have` comes without its `html`: with pictures in them, all pages together weigh many megabytes.
   */
  'design.list': (p: { sessionKey: string; have?: string[] }) => FrameListing
  'design.edit': (p: FrameFileParams & { base: number } & DesignEdit) => FrameEditResult
  /** One write and one undo step. Notes and comments are refused. */
  'design.batch': (p: FrameFileParams & { base: number; edits: DesignEdit[] }) => FrameEditResult
  'design.undo': (p: FrameFileParams) => FrameUndoResult
  'design.redo': (p: FrameFileParams) => FrameRedoResult
  'design.assets': (p: { sessionKey: string }) => { assets: DesignAsset[] }
  /** `data` is the file in base64. */
  'design.addAsset': (p: { sessionKey: string; name: string; data: string }) => { src: string }
  /** Watches the design-system folder without creating it. */
  'designSystem.list': (p: { sessionKey: string }) => FrameListing
}

export interface DesignEvents {
  'design.changed': { sessionKey: string }
  'designSystem.changed': { sessionKey: string }
}
