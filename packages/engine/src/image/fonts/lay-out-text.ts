import type { Box, Size } from '@pelmoria/contract'
import type { Color } from '../pixels/color'
import type { Contour } from '../pixels/fill-contours'
import type { EmojiPicture } from './emoji-font'
import { flatten } from './flatten'
import type { TextFont } from './text-font'
import type { TextParams } from './text-params'
import { wrap } from './wrap'

/** The lines of a text and their place, in pixels of the picture. */
export interface TextLayout {
  lines: string[]
  /** The font size. */
  px: number
  box: Box
}

/** The share of a line or block that lies before its anchor. */
const BEFORE_ANCHOR = { left: 0, center: 0.5, right: 1, top: 0, middle: 0.5, bottom: 1 }

/** Breaks a text into lines and positions them. `shapes` are the outlines of the letters, `pictures` the emoji. */
export const layOutText = (
  font: TextFont,
  { width, height }: Size,
  {
    text,
    size = 0.08,
    x = 0.5,
    y = 0.5,
    align = 'center',
    valign = 'middle',
    max_width = 0.9,
    line_height = 1.25,
  }: TextParams,
  color: Color,
): { layout: TextLayout; shapes: Contour[]; pictures: EmojiPicture[] } => {
  const { face } = font
  const px = size * height
  const measure = (line: string) => font.width(line, px)
  const lines = wrap(text, measure, max_width * width)
  const blockHeight = px * (line_height * (lines.length - 1) + face.ascent + face.descent)
  const top = y * height - blockHeight * BEFORE_ANCHOR[valign]
  const leftOf = (lineWidth: number) => x * width - lineWidth * BEFORE_ANCHOR[align]
  const widest = Math.max(...lines.map(measure))
  const drawn = lines.map((line, i) => {
    const baseline = top + px * (face.ascent + i * line_height)
    return font.draw(line, px, leftOf(measure(line)), baseline, color)
  })
  const box = { x: leftOf(widest), y: top, width: widest, height: blockHeight }
  return {
    layout: { lines, px, box },
    shapes: drawn.flatMap(({ outline }) => flatten(outline)),
    pictures: drawn.flatMap(({ pictures }) => pictures),
  }
}
