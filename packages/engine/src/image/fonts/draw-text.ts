import { type Color, parseColor } from '../pixels/color'
import { drawOver, paint } from '../pixels/composite'
import { type Contour, fillContours } from '../pixels/fill-contours'
import { grow } from '../pixels/grow'
import { newPlane } from '../pixels/plane'
import type { Plane, Raster } from '../pixels/raster'
import { loadEmojiFont } from './emoji-font'
import { layOutText, type TextLayout } from './lay-out-text'
import { pickFont } from './pick-font'
import { mayHaveEmoji, TextFont, withoutEmoji } from './text-font'
import type { TextParams } from './text-params'

const WHITE: Color = { r: 255, g: 255, b: 255, a: 255 }

/**
 * Composes letters (NFC), as fonts contain them. Turns unusual white space into blanks, since most fonts have no glyph
 * for it and would draw a box.
 */
const printable = (text: string): string => text.normalize('NFC').replace(/[^\S\r\n\u00a0\u3000]/g, ' ')

/** The coloured rectangle behind a text. `padding` is a share of the font size. */
const bandOf = ({ px, box }: TextLayout, padding: number): Contour => {
  const [left, top] = [box.x - padding * px, box.y - padding * px]
  const [right, bottom] = [box.x + box.width + padding * px, box.y + box.height + padding * px]
  return [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ]
}

/** Limits the work to the rows that the shapes can touch, because a caption covers only a small part of a photo. */
const rowsAround = (image: Raster, shapes: readonly Contour[], margin: number) => {
  let [from, to] = [image.height, 0]
  for (const [, y] of shapes.flat()) {
    from = Math.min(from, y - margin)
    to = Math.max(to, y + margin)
  }
  const top = Math.max(0, Math.floor(from))
  const height = Math.max(0, Math.min(image.height, Math.ceil(to)) - top)
  const start = top * image.width * 4
  return {
    /** Shares the picture's memory, so painting here changes the picture. */
    rows: { width: image.width, height, data: image.data.subarray(start, start + height * image.width * 4) },
    cover: (drawn: readonly Contour[]): Plane => {
      const plane = newPlane(image.width, height)
      fillContours(
        plane,
        drawn.map((shape) => shape.map(([x, y]) => [x, y - top])),
      )
      return plane
    },
  }
}

/** Finds the fonts for a text. `text` is what can be drawn of it, and `missing` the emoji that are left out. */
const prepareText = async (params: TextParams, platform?: NodeJS.Platform) => {
  const { font = 'sans', bold = false } = params
  const whole = printable(params.text)
  const { face, synthBold } = await pickFont({ font, bold }, withoutEmoji(whole), platform)
  const textFont = new TextFont(face, mayHaveEmoji(whole) ? await loadEmojiFont(platform) : undefined)
  return { textFont, synthBold, ...textFont.drawable(whole) }
}

/** The emoji of a text that `drawText` leaves out, since no font has them. */
export const missingEmoji = async (params: TextParams, platform?: NodeJS.Platform): Promise<string[]> =>
  mayHaveEmoji(params.text) ? (await prepareText(params, platform)).missing : []

/**
 * Draws a text on a copy of a picture and also returns the text's position. Does not check `params`. `platform` decides
 * which system fonts are searched.
 */
export const drawText = async (
  source: Raster,
  params: TextParams,
  platform?: NodeJS.Platform,
): Promise<{ image: Raster; layout: TextLayout }> => {
  const { outline_width = 0.06, box_padding = 0.4, opacity = 1 } = params
  const color = parseColor(params.color) ?? WHITE
  const { textFont, synthBold, text } = await prepareText(params, platform)
  const { layout, shapes, pictures } = layOutText(textFont, source, { ...params, text }, color)
  const image = { ...source, data: new Uint8Array(source.data) }
  const faded = (color: Color) => ({ ...color, a: color.a * opacity })

  const swell = synthBold ? Math.max(0.5, 0.03 * layout.px) : 0
  const rim = outline_width * layout.px
  const [rimColor, bandColor] = [parseColor(params.outline), parseColor(params.box)]
  const band = bandColor ? [bandOf(layout, box_padding)] : []
  const { rows, cover } = rowsAround(image, [...band, ...shapes], swell + rim + 1)

  if (bandColor) paint(rows, cover(band), faded(bandColor))
  const letters = swell > 0 ? grow(cover(shapes), swell) : cover(shapes)
  if (rimColor && rim > 0) paint(rows, grow(letters, rim), faded(rimColor))
  paint(rows, letters, faded(color))
  for (const { picture, x, y } of pictures) drawOver(image, picture, x, y, opacity)
  return { image, layout }
}
