// Draws emoji from the system's colour font. On macOS its glyphs are pictures, on Windows layers of coloured outlines.
import type { Font, Glyph } from 'fontkit'
import { decodePng } from '../media/png'
import type { Color } from '../pixels/color'
import { paint, solid } from '../pixels/composite'
import { fillContours } from '../pixels/fill-contours'
import { lanczosResize } from '../pixels/lanczos-resize'
import { newPlane } from '../pixels/plane'
import type { Raster } from '../pixels/raster'
import { placePath } from './face'
import { flatten } from './flatten'
import { readGlyphPicture, readWithoutPictures } from './picture-glyphs'
import { emojiFontFile } from './system-fonts'

/** A drawn emoji, with the position of its top left corner. */
export interface EmojiPicture {
  picture: Raster
  x: number
  y: number
}

export interface EmojiFont {
  has(emoji: string): boolean
  width(emoji: string, px: number): number
  /** Draws from the left end of the baseline at (x, baseline). `color` is that of parts without a colour of their own. */
  draw(emoji: string, px: number, x: number, baseline: number, color: Color): EmojiPicture[]
}

const BLACK: Color = { r: 0, g: 0, b: 0, a: 255 }

const layersOf = (glyph: Glyph, scale: number, x: number, y: number, textColor: Color) =>
  (glyph.layers ?? []).map((layer) => {
    const { red = 0, green = 0, blue = 0, alpha = 0 } = layer.color ?? {}
    // The parser returns a glyph without layers as its own only layer, in black.
    const isPlain = !layer.color || layer.glyph.id === glyph.id
    return {
      shapes: flatten(placePath(layer.glyph.path, scale, x, y)),
      color: isPlain ? textColor : { r: red, g: green, b: blue, a: alpha },
    }
  })

const drawLayers = (layers: ReturnType<typeof layersOf>): EmojiPicture[] => {
  const points = layers.flatMap(({ shapes }) => shapes.flat())
  if (points.length === 0) return []
  const [across, down] = [points.map(([x]) => x), points.map(([, y]) => y)]
  const [left, top] = [Math.floor(Math.min(...across)), Math.floor(Math.min(...down))]
  const [width, height] = [Math.ceil(Math.max(...across)) - left, Math.ceil(Math.max(...down)) - top]
  const picture = solid(width, height, { ...BLACK, a: 0 })
  for (const { shapes, color } of layers) {
    const plane = newPlane(width, height)
    fillContours(
      plane,
      shapes.map((shape) => shape.map(([x, y]) => [x - left, y - top])),
    )
    paint(picture, plane, color)
  }
  return [{ picture, x: left, y: top }]
}

/** Finds the PNG of a glyph for a font size. */
type FindPicture = (glyph: number, px: number) => Buffer | undefined

const drawPicture = (
  png: Buffer,
  { bbox }: Glyph,
  { unitsPerEm }: Font,
  px: number,
  x: number,
  baseline: number,
): EmojiPicture[] => {
  const raster = decodePng(png)
  const scale = px / raster.height // the pictures are as high as the font size
  const picture = lanczosResize(
    raster,
    Math.max(1, Math.round(raster.width * scale)),
    Math.max(1, Math.round(px)),
  )
  const bottom = baseline - (bbox.minY * px) / unitsPerEm
  return [{ picture, x: Math.round(x), y: Math.round(bottom - px) }]
}

const readFont = (font: Font, findPicture: FindPicture | undefined): EmojiFont => {
  const draw: EmojiFont['draw'] = (emoji, px, x, baseline, color) => {
    const { glyphs, positions } = font.layout(emoji)
    const scale = px / font.unitsPerEm
    let pen = x
    return glyphs.flatMap((glyph, i) => {
      const left = pen
      pen += (positions[i]?.xAdvance ?? 0) * scale
      if (glyph.id === 0) return [] // the box for missing characters
      if (!findPicture) return drawLayers(layersOf(glyph, scale, left, baseline, color))
      const png = findPicture(glyph.id, px)
      return png ? drawPicture(png, glyph, font, px, left, baseline) : []
    })
  }
  const known = new Map<string, boolean>()
  const canDraw = (emoji: string): boolean => {
    try {
      return draw(emoji, 16, 0, 0, BLACK).length > 0
    } catch {
      return false // the parser does not know the glyph's format
    }
  }
  return {
    has: (emoji) => {
      const isDrawable = known.get(emoji) ?? canDraw(emoji)
      known.set(emoji, isDrawable)
      return isDrawable
    },
    width: (emoji, px) => (font.layout(emoji).advanceWidth / font.unitsPerEm) * px,
    draw,
  }
}

const openFont = async (file: string): Promise<EmojiFont | undefined> => {
  try {
    const { create } = await import('fontkit')
    const { font, picturesAt } = readWithoutPictures(file)
    const parsed = create(font)
    if ('fonts' in parsed) return undefined
    const findPicture: FindPicture | undefined =
      picturesAt === undefined ? undefined : (glyph, px) => readGlyphPicture(file, picturesAt, glyph, px)
    return readFont(parsed, findPicture)
  } catch {
    return undefined // emoji are left out
  }
}

const fonts = new Map<string, Promise<EmojiFont | undefined>>()

/** Undefined if the system has no colour font that can be read. */
export const loadEmojiFont = async (platform?: NodeJS.Platform): Promise<EmojiFont | undefined> => {
  const file = emojiFontFile(platform)
  if (!file) return undefined
  const font = fonts.get(file) ?? openFont(file)
  fonts.set(file, font)
  return font
}
