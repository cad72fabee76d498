import { IMAGE_MAX_BASE64, IMAGE_MAX_SIDE, IMAGE_TYPES, type ImageInput } from '@pelmoria/contract'
import { draw, encode } from './canvas'
import { readBase64 } from './read-file'
import { bytesOf } from './save-file'

const JPEG_QUALITY = 0.85

export const isSendableImage = (file: File) => IMAGE_TYPES.includes(file.type)

export const dataUrl = ({ mediaType, data }: ImageInput) => `data:${mediaType};base64,${data}`

/** Returns the image unchanged if it is small enough to send, else a smaller copy. */
export const toImageInput = async (file: File): Promise<ImageInput> => {
  const plain = { mediaType: file.type, data: await readBase64(file) }
  const bitmap = await decode(file)
  if (!bitmap) return plain
  try {
    const larger = Math.max(bitmap.width, bitmap.height)
    if (larger <= IMAGE_MAX_SIDE && plain.data.length <= IMAGE_MAX_BASE64) return plain
    return await encodeBitmap(bitmap, file.type === 'image/jpeg')
  } finally {
    bitmap.close()
  }
}

/**
 * Converts a GIF to a still image. Gemini refuses messages with a GIF, and the other agents see only its first frame
 * anyway.
 */
export const toStillImage = async (image: ImageInput): Promise<ImageInput> => {
  const bitmap = image.mediaType === 'image/gif' && (await decode(new Blob([bytesOf(image.data)])))
  return bitmap ? encodeBitmap(bitmap).finally(() => bitmap.close()) : image
}

/** Encodes a photo as JPEG, since as PNG it would be several times as large. */
const encodeBitmap = async (bitmap: ImageBitmap, isPhoto = false): Promise<ImageInput> => {
  const canvas = draw(bitmap, bitmap.width, bitmap.height, IMAGE_MAX_SIDE)
  const png = isPhoto ? undefined : await encode(canvas, 'image/png')
  return png && png.data.length <= IMAGE_MAX_BASE64 ? png : encode(canvas, 'image/jpeg', JPEG_QUALITY)
}

/** Null for an image that the browser cannot decode. The agent may be able to. */
const decode = async (file: Blob): Promise<ImageBitmap | null> => {
  try {
    return await createImageBitmap(file)
  } catch {
    return null
  }
}
