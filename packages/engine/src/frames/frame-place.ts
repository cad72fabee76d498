import type { DesignFrame } from '@pelmoria/contract'
import { commentsOf } from './comments'
import { type FrameFile, readFrameFile } from './frame-file'
import { frameSize } from './frame-meta'
import { withTokens } from './inline-styles'
import { markElements, type PictureUrl } from './mark-elements'
import { sourceTreeOrEmpty } from './source-tree'

/** A folder of frame files: the design canvas, the design system's cards, or one deck. */
export interface FramePlace {
  /** The project folder. */
  cwd: string
  dir: string
  frame(name: string, file: FrameFile): DesignFrame
}

/**
 * Builds a frame from its file. `inline` replaces links to themes by their text; it runs before the design tokens are
 * inserted.
 */
export const frameOf = (
  name: string,
  { raw, mtime }: FrameFile,
  tokens: string | null,
  inline: (html: string) => string = (html) => html,
  picture?: PictureUrl,
  meta = frameSize(raw),
): DesignFrame => {
  const tree = sourceTreeOrEmpty(raw)
  const html = withTokens(inline(markElements(raw, picture, tree)), tokens)
  return { name, html, ...meta, updatedAt: mtime, comments: commentsOf(raw, tree) }
}

/** The caller must have checked that the folder has no symbolic link in its path. */
export const frameNamed = (place: FramePlace, name: string): DesignFrame | null => {
  const file = readFrameFile(place.dir, name)
  return file && place.frame(name, file)
}
