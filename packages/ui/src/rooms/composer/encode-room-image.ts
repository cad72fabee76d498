import { ROOM_IMAGE_BYTES, type RoomImage } from '@pelmoria/contract'
import { draw, fillTransparent, readBase64 } from '../../attachments'

const ROOM_IMAGE_SIDE = 2048
const MIN_SIDE = 320
const QUALITIES = [0.85, 0.75, 0.65, 0.5]

export const roomImageUrl = ({ type, data }: RoomImage): string => `data:${type};base64,${data}`

/** Shrinks a picture until it fits into one document of the room's store: first the quality, then the size. */
export const encodeRoomImage = async (file: Blob): Promise<RoomImage> => {
  const bitmap = await createImageBitmap(file).catch(() => {
    throw new Error('not_an_image')
  })
  try {
    for (let side = ROOM_IMAGE_SIDE; side >= MIN_SIDE; side = Math.floor(side * 0.75)) {
      const canvas = draw(bitmap, bitmap.width, bitmap.height, side)
      for (const quality of QUALITIES) {
        const blob = await webpOrJpeg(canvas, quality)
        if (blob.size > ROOM_IMAGE_BYTES) continue
        return { type: blob.type, data: await readBase64(blob), w: canvas.width, h: canvas.height }
      }
    }
  } finally {
    bitmap.close()
  }
  throw new Error('image_too_big')
}

/** A browser that cannot write WebP answers with a PNG. */
const webpOrJpeg = async (canvas: OffscreenCanvas, quality: number): Promise<Blob> => {
  const webp = await canvas.convertToBlob({ type: 'image/webp', quality })
  if (webp.type === 'image/webp') return webp
  fillTransparent(canvas)
  return canvas.convertToBlob({ type: 'image/jpeg', quality })
}
