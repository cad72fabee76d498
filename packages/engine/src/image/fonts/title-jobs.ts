// Draws texts as separate pictures, which ffmpeg then lays over a video.
import type { Box, Size } from '@pelmoria/contract'
import { encodePng } from '../media/png'
import type { Raster } from '../pixels/raster'
import { drawText } from './draw-text'
import type { TextLayout } from './lay-out-text'
import type { TextParams } from './text-params'

/** A text on a transparent picture, cropped to the text. */
export interface TextPicture extends Size {
  png: Uint8Array
  /** The centre of the text's frame, in pixels of the picture. */
  x: number
  y: number
  /** The scale at which the text was drawn. It is lower than requested where the picture would become too large. */
  scale: number
}

const transparentRaster = ({ width, height }: Size): Raster => ({
  width,
  height,
  data: new Uint8Array(width * height * 4),
})

// Most of the picture is empty, so row filters would cost time without making the file smaller.
const png = (picture: Raster): Uint8Array => encodePng(picture, { filterType: 0 })

const measureText = async (frame: Size, text: TextParams): Promise<TextLayout> => {
  const { size = 0.08, y = 0.5 } = text
  // A picture of one row is enough to measure the text, and costs almost nothing to draw.
  const row = transparentRaster({ width: frame.width, height: 1 })
  return (await drawText(row, { ...text, size: size * frame.height, y: y * frame.height })).layout
}

/** The area that letters, outline and band can cover, in whole pixels of a frame that is `scale` times as large. */
const inkBox = ({ px, box }: TextLayout, text: TextParams, scale = 1): Box => {
  const { outline_width = 0.06, box_padding = 0.4 } = text
  const reach = px * scale * (0.6 + (text.box ? box_padding : 0) + (text.outline ? outline_width : 0)) + 4
  const x = Math.floor(box.x * scale - reach)
  const y = Math.floor(box.y * scale - reach)
  return {
    x,
    y,
    width: Math.ceil((box.x + box.width) * scale + reach) - x,
    height: Math.ceil((box.y + box.height) * scale + reach) - y,
  }
}

const intersection = (a: Box, { width, height }: Size): Box => {
  const [x, y] = [Math.max(0, a.x), Math.max(0, a.y)]
  return { x, y, width: Math.min(width, a.x + a.width) - x, height: Math.min(height, a.y + a.height) - y }
}

/** Draws one part of the frame, since the whole frame can exceed the maximum size of a picture. */
const drawPart = async (frame: Size, part: Box, text: TextParams): Promise<Raster> => {
  const { size = 0.08, x = 0.5, y = 0.5, max_width = 0.9 } = text
  const { image } = await drawText(transparentRaster(part), {
    ...text,
    size: (size * frame.height) / part.height,
    x: (x * frame.width - part.x) / part.width,
    y: (y * frame.height - part.y) / part.height,
    max_width: (max_width * frame.width) / part.width,
  })
  return image
}

export const TITLE_JOBS = {
  /** A transparent frame with the text on it. */
  textFrame: async ({ frame, text }: { frame: Size; text?: TextParams }): Promise<Uint8Array> => {
    const whole = transparentRaster(frame)
    if (!text) return png(whole)
    const part = intersection(inkBox(await measureText(frame, text), text), frame)
    if (part.width <= 0 || part.height <= 0) return png(whole)
    const { data } = await drawPart(frame, part, text)
    for (let row = 0; row < part.height; row++) {
      const from = row * part.width * 4
      whole.data.set(data.subarray(from, from + part.width * 4), ((part.y + row) * frame.width + part.x) * 4)
    }
    return png(whole)
  },

  /** Draws the text in the middle of its frame, `scale` times as large, on a picture of at most the size `most`. */
  textPicture: async (given: {
    frame: Size
    text: TextParams
    scale: number
    most: Size
  }): Promise<TextPicture> => {
    const { frame, most } = given
    const text = { ...given.text, x: 0.5, y: 0.5 }
    const layout = await measureText(frame, text)
    const ink = inkBox(layout, text)
    const scale = Math.min(given.scale, most.width / ink.width, most.height / ink.height)
    const large = { width: frame.width * scale, height: frame.height * scale }
    const part = inkBox(layout, text, scale)
    return {
      ...{ png: png(await drawPart(large, part, text)), width: part.width, height: part.height },
      ...{ x: large.width / 2 - part.x, y: large.height / 2 - part.y, scale },
    }
  },
}
