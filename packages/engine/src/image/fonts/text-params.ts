import type { FontFamily } from './system-fonts'

export const TEXT_ALIGN = ['left', 'center', 'right'] as const
export const TEXT_VALIGN = ['top', 'middle', 'bottom'] as const

/** How a text is drawn on a picture. Everything but the text has a default. */
export interface TextParams {
  text: string
  /** A family of system fonts, or the absolute path of a font file. */
  font?: FontFamily | { file: string }
  bold?: boolean
  /** The font size, as a share of the picture's height. */
  size?: number
  /** Position of the anchor, as shares of the picture's width and height. */
  x?: number
  y?: number
  /** The side of the text that touches the anchor. */
  align?: (typeof TEXT_ALIGN)[number]
  valign?: (typeof TEXT_VALIGN)[number]
  /** Maximum line width, as a share of the picture's width. */
  max_width?: number
  /** Distance between baselines, in font sizes. */
  line_height?: number
  color?: string
  outline?: string
  /** In multiples of the font size. */
  outline_width?: number
  /** The colour of a band behind the text. */
  box?: string
  /** In multiples of the font size. */
  box_padding?: number
  opacity?: number
}
