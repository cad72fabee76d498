import type { FontFamily } from './system-fonts'

export const TEXT_ALIGN = ['left', 'center', 'right'] as const
export const TEXT_VALIGN = ['top', 'middle', 'bottom'] as const

/** How a text stands on a picture. Everything but the words has a usual value. */
export interface TextParams {
  text: string
  /** A family of the system's fonts, or the absolute path of a font file. */
  font?: FontFamily | { file: string }
  bold?: boolean
  /** The font size, as a share of the picture's height. */
  size?: number
  /** The place of the anchor, in shares of the picture's width and height. */
  x?: number
  y?: number
  /** Which side of the text lies at the anchor. */
  align?: (typeof TEXT_ALIGN)[number]
  valign?: (typeof TEXT_VALIGN)[number]
  /** Where lines break, as a share of the picture's width. */
  max_width?: number
  /** From one baseline to the next, in font sizes. */
  line_height?: number
  color?: string
  outline?: string
  /** In font sizes. */
  outline_width?: number
  /** The colour of a band behind the text. */
  box?: string
  /** In font sizes. */
  box_padding?: number
  opacity?: number
}
