// One face of a font file. Only this file knows the font parser, which reads a font's tables when they are needed: damage
// may show at any call.
import type { Font, PathCommand } from 'fontkit'
import { FONT_COPY } from './texts'

export interface Face {
  /** Such as "Regular" or "Bold"; may be empty. */
  subfamily: string
  /** Reach above and below the baseline, in shares of the font size. */
  ascent: number
  descent: number
  /** How many characters of a text can be drawn. */
  covers(text: string): number
  /** With kerning, in pixels. */
  width(text: string, px: number): number
  /** In pixels, y downwards, with the pen at `x` on the baseline. */
  outline(text: string, px: number, x: number, baseline: number): PathCommand[]
}

/** Runs a function that reads the font, and says so when it fails. */
const readable = <T>(read: () => T): T => {
  try {
    return read()
  } catch (cause) {
    throw new Error(FONT_COPY.unreadable, { cause })
  }
}

const outlineOf = (font: Font, text: string, scale: number, x: number, baseline: number): PathCommand[] => {
  const { glyphs, positions } = font.layout(text)
  let pen = 0
  return glyphs.flatMap((glyph, i) => {
    const { xAdvance = 0, xOffset = 0, yOffset = 0 } = positions[i] ?? {}
    const left = x + (pen + xOffset) * scale
    const bottom = baseline - yOffset * scale
    pen += xAdvance
    return glyph.path.commands.map(({ command, args }) => ({
      command,
      args: args.map((value, at) => (at % 2 === 0 ? left + value * scale : bottom - value * scale)),
    }))
  })
}

const readFace = (font: Font, subfamily = String(font.subfamilyName ?? '')): Face =>
  readable(() => {
    const { unitsPerEm, ascent, descent } = font
    if (!(unitsPerEm > 0)) throw new Error('no units')
    const drawable = (char: string) => /\s/.test(char) || font.hasGlyphForCodePoint(char.codePointAt(0) ?? 0)
    return {
      subfamily,
      ascent: ascent / unitsPerEm,
      descent: -descent / unitsPerEm,
      covers: (text) => readable(() => [...text].filter(drawable).length),
      width: (text, px) => readable(() => (font.layout(text).advanceWidth / unitsPerEm) * px),
      outline: (text, px, x, baseline) => readable(() => outlineOf(font, text, px / unitsPerEm, x, baseline)),
    }
  })

const WEIGHTS = { Regular: 400, Bold: 700 }

/** A variable font has all weights, and shows the thinnest unless it is asked for another. */
const weightsOf = (font: Font): Face[] => {
  try {
    const { wght } = font.variationAxes
    return Object.entries(WEIGHTS).flatMap(([name, weight]) =>
      wght && weight <= wght.max ? [readFace(font.getVariation({ wght: weight }), name)] : [],
    )
  } catch {
    return [] // it can be drawn as it is
  }
}

/** One face, or those of a variable font. */
export const facesOf = (font: Font): Face[] => {
  const weights = weightsOf(font)
  return weights.length > 0 ? weights : [readFace(font)]
}
