import type { DesignEdit, FrameEditResult, FrameRedoResult, FrameUndoResult } from './design-edit'
import type { DesignAsset, DesignFrame } from './design-frame'

export interface FrameListing {
  /** The folder's absolute path. */
  dir: string
  frames: DesignFrame[]
  /** The number of frame files left out, because there are too many or they are too large. */
  left?: number
  /** A fingerprint of each frame's `html`, in the order of `frames`. */
  marks?: string[]
}

interface FrameFileParams {
  sessionKey: string
  name: string
}

export interface DesignMethods {
  /**
   * Creates the design folder, and watches it and the design system for this conversation. A frame whose fingerprint is
   * in `have` comes without `html`: with their pictures, all frames together can be many megabytes.
   */
  'design.list': (p: { sessionKey: string; have?: string[] }) => FrameListing
  'design.edit': (p: FrameFileParams & { base: number } & DesignEdit) => FrameEditResult
  /** One write and one undo step for all edits. Note and comment edits are refused. */
  'design.batch': (p: FrameFileParams & { base: number; edits: DesignEdit[] }) => FrameEditResult
  'design.undo': (p: FrameFileParams) => FrameUndoResult
  'design.redo': (p: FrameFileParams) => FrameRedoResult
  'design.assets': (p: { sessionKey: string }) => { assets: DesignAsset[] }
  /** `data` is the file in base64. */
  'design.addAsset': (p: { sessionKey: string; name: string; data: string }) => { src: string }
  /** Also watches the design-system folder, but does not create it. */
  'designSystem.list': (p: { sessionKey: string }) => FrameListing
}

export interface DesignEvents {
  'design.changed': { sessionKey: string }
  'designSystem.changed': { sessionKey: string }
}
