import type { ImageInput } from '@pelmoria/contract'
import { readBase64 } from './read-file'

/** Draws an image, scaled down so that no side exceeds `maxSide`. */
export const draw = (source: CanvasImageSource, width: number, height: number, maxSide: number) => {
  const scale = Math.min(1, maxSide / Math.max(width, height, 1))
  const canvas = new OffscreenCanvas(
    Math.max(1, Math.round(width * scale)),
    Math.max(1, Math.round(height * scale)),
  )
  const context = canvas.getContext('2d')
  if (!context) throw new Error('canvas')
  context.drawImage(source, 0, 0, canvas.width, canvas.height)
  return canvas
}

export const encode = async (
  canvas: OffscreenCanvas,
  type: string,
  quality?: number,
): Promise<ImageInput> => {
  if (type === 'image/jpeg') fillTransparent(canvas)
  return { mediaType: type, data: await readBase64(await canvas.convertToBlob({ type, quality })) }
}

/** Fills transparent areas with white. JPEG would turn them black and hide dark text. */
export const fillTransparent = (canvas: OffscreenCanvas): void => {
  const context = canvas.getContext('2d')
  if (!context) return
  context.globalCompositeOperation = 'destination-over'
  context.fillStyle = 'white'
  context.fillRect(0, 0, canvas.width, canvas.height)
}
