/*
 * Tries sizes and qualities from the best downwards and returns the first result that fits. Each
 * size is drawn from the original bitmap, so losses do not add up.
 */
import { draw, fillTransparent } from './canvas'
import { readBase64 } from './read-file'

/**
 * The sides tried are 2048, 1536, 1152, 864, 648, 486 and 364. The next, 273, is below the
 * minimum.
 */
const MAX_SIDE = 2048
const MIN_SIDE = 320
const QUALITIES = [0.85, 0.75, 0.65, 0.5]

/** Reduces an image to at most `maxBytes`: lowers the quality first, then the size. */
export const shrinkImage = async (file: Blob, maxBytes: number) => {
  const bitmap = await createImageBitmap(file).catch(() => {
    throw new Error('not_an_image')
  })
  try {
    for (let side = MAX_SIDE; side >= MIN_SIDE; side = Math.floor(side * 0.75)) {
      const canvas = draw(bitmap, bitmap.width, bitmap.height, side)
      for (const quality of QUALITIES) {
        const blob = await webpOrJpeg(canvas, quality)
        if (blob.size > maxBytes) continue
        // The type comes from the blob, since it may be WebP or JPEG.
        return { type: blob.type, data: await readBase64(blob), w: canvas.width, h: canvas.height }
      }
    }
  } finally {
    bitmap.close()
  }
  throw new Error('image_too_big')
}

/** Browsers that cannot encode WebP return a PNG instead. */
const webpOrJpeg = async (canvas: OffscreenCanvas, quality: number): Promise<Blob> => {
  const webp = await canvas.convertToBlob({ type: 'image/webp', quality })
  if (webp.type === 'image/webp') return webp
  // The white stays on the canvas for the next quality, where filling again changes nothing.
  fillTransparent(canvas)
  return canvas.convertToBlob({ type: 'image/jpeg', quality })
}
