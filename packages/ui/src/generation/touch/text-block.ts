import { type Box, finite, type Size, text } from '@pelmoria/contract'
import type { Params, Point } from './touch-edit'

/** How a text node will look, estimated without the engine's fonts. All lengths are in pixels of the picture. */
export interface TextBlock {
  lines: string[]
  /** The font size. */
  px: number
  lineHeight: number
  /** The distance from the top of the block to the baseline of its first line. */
  ascent: number
  anchor: Point
  align: 'left' | 'center' | 'right'
  box: Box
}

/** Hangul and CJK ideographs are as wide as they are high. */
const WIDE = /[\u1100-\u11ff\u3130-\u318f\uac00-\ud7af\u4e00-\u9fff]/
const NARROW_WIDTH = 0.6
/** The estimated ascent and height of a line's letters, as shares of the font size. */
const ASCENT = 0.92
const LETTER_HEIGHT = 1.18

const widthOf = (line: string): number =>
  [...line].reduce((width, letter) => width + (WIDE.test(letter) ? 1 : NARROW_WIDTH), 0)

/** The fraction of a block that is before its anchor point. */
const BEFORE = { left: 0, top: 0, center: 0.5, middle: 0.5, right: 1, bottom: 1 } as const

export const textBlock = ({ width: w, height: h }: Size, params: Params): TextBlock => {
  const px = (finite(params.size) ?? 0.08) * h
  const lines = (text(params.text) ?? '').split('\n')
  const lineHeight = px * (finite(params.line_height) ?? 1.25)
  const width = Math.min((finite(params.max_width) ?? 0.9) * w, Math.max(...lines.map(widthOf)) * px)
  const height = lineHeight * (lines.length - 1) + LETTER_HEIGHT * px
  const anchor: Point = [(finite(params.x) ?? 0.5) * w, (finite(params.y) ?? 0.5) * h]
  const align = (params.align ?? 'center') as TextBlock['align']
  const valign = (params.valign ?? 'middle') as 'top' | 'middle' | 'bottom'
  return {
    lines,
    px,
    lineHeight,
    ascent: ASCENT * px,
    anchor,
    align,
    box: { x: anchor[0] - width * BEFORE[align], y: anchor[1] - height * BEFORE[valign], width, height },
  }
}
