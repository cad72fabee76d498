// One face of a font file. The parser reads tables on demand, so a damaged font can throw at any call.
import type { Font, Path, PathCommand } from 'fontkit'
import { FONT_COPY } from './texts'

export interface Face {
  /** Such as "Regular" or "Bold"; may be empty. */
  subfamily: string
  /** Height above and below the baseline, as a share of the font size. */
  ascent: number
  descent: number
  /** Number of the text's characters that the face contains. */
  covers(text: string): number
  /** In pixels, with kerning. */
  width(text: string, px: number): number
  /** The text's shape in pixels, with y growing downwards. `x` is the left end of the text. */
  outline(text: string, px: number, x: number, baseline: number): PathCommand[]
}

/** Turns an exception of the parser into an error about the font. */
const withFontError = <T>(read: () => T): T => {
  try {
    return read()
  } catch (cause) {
    throw new Error(FONT_COPY.unreadable, { cause })
  }
}

/** Scales the path of a glyph to pixels, with its origin at (left, bottom). */
export const placePath = (path: Path, scale: number, left: number, bottom: number): PathCommand[] =>
  path.commands.map(({ command, args }) => ({
    command,
    args: args.map((value, at) => (at % 2 === 0 ? left + value * scale : bottom - value * scale)),
  }))

const outlineOf = (font: Font, text: string, scale: number, x: number, baseline: number): PathCommand[] => {
  const { glyphs, positions } = font.layout(text)
  let pen = 0
  return glyphs.flatMap((glyph, i) => {
    const { xAdvance = 0, xOffset = 0, yOffset = 0 } = positions[i] ?? {}
    const left = x + (pen + xOffset) * scale
    const bottom = baseline - yOffset * scale
    pen += xAdvance
    return placePath(glyph.path, scale, left, bottom)
  })
}

const readFace = (font: Font, subfamily = String(font.subfamilyName ?? '')): Face =>
  withFontError(() => {
    const { unitsPerEm, ascent, descent } = font
    if (!(unitsPerEm > 0)) throw new Error('no units')
    const drawable = (char: string) => /\s/.test(char) || font.hasGlyphForCodePoint(char.codePointAt(0) ?? 0)
    return {
      subfamily,
      ascent: ascent / unitsPerEm,
      descent: -descent / unitsPerEm,
      covers: (text) => withFontError(() => [...text].filter(drawable).length),
      width: (text, px) => withFontError(() => (font.layout(text).advanceWidth / unitsPerEm) * px),
      outline: (text, px, x, baseline) =>
        withFontError(() => outlineOf(font, text, px / unitsPerEm, x, baseline)),
    }
  })

const WEIGHTS = { Regular: 400, Bold: 700 }

/**
 * A variable font in regular and bold. Without a choice of weight, such a font is drawn in its default, often the
 * thinnest.
 */
const weightsOf = (font: Font): Face[] => {
  try {
    const { wght } = font.variationAxes
    return Object.entries(WEIGHTS).flatMap(([name, weight]) =>
      wght && weight <= wght.max ? [readFace(font.getVariation({ wght: weight }), name)] : [],
    )
  } catch {
    return [] // the font is drawn without a choice of weight
  }
}

/** The face itself, or a regular and a bold one of a variable font. */
export const facesOf = (font: Font): Face[] => {
  const weights = weightsOf(font)
  return weights.length > 0 ? weights : [readFace(font)]
}
