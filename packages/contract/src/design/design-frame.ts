/** Folders inside the conversation's working folder. */
export const DESIGN_DIR = '.pelmoria/design'
export const DESIGN_SYSTEM_DIR = '.pelmoria/design-system'

/** Folders inside the design folder. Each deck's folder also has an assets folder. */
export const THEMES_DIR = 'themes'
export const ASSETS_DIR = 'assets'

export const MAX_ASSET_BYTES = 8 * 1024 * 1024

/** An attribute on every editable element of a frame's `html`: the offset of the element's start tag in the file. */
export const AT_ATTR = 'data-pmx-at'

/** Marks an `aside` that holds a slide's speaker notes. */
export const NOTES_ATTR = 'data-notes'

export type FrameTransition = 'fade' | 'slide' | 'none'

/** The contents of a frame's meta tag. */
export interface FrameMeta {
  width: number
  /** Null: the frame is as high as its content. */
  height: number | null
  deck: string | null
  group: string | null
  transition: FrameTransition | null
  /** The whiteboard file that the frame belongs to. */
  from: string | null
  hidden: boolean
}

/** A rectangle as fractions of the frame's width and height. */
export type FrameRegion = [x: number, y: number, w: number, h: number]

/** A review comment. It has either `region` or `at`. */
export interface FrameComment {
  id: string
  text: string
  ts: number
  region?: FrameRegion
  /** The commented element's offset in the file; null when the element no longer exists. */
  at?: number | null
}

/** One HTML file of the canvas, the design system or a deck, ready to be shown. */
export interface DesignFrame extends FrameMeta {
  name: string
  /** The file's markup with `AT_ATTR` offsets, inlined pictures, themes and tokens, and without the stored comments. */
  html: string
  /** The file's modification time in whole milliseconds: the `base` of the next edit. */
  updatedAt: number
  comments: FrameComment[]
}

export interface DesignAsset {
  /** The picture's path, for the `src` of an `img`. */
  src: string
  name: string
  bytes: number
  /** A data URL; null for a large file. */
  preview: string | null
}
