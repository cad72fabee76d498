import { IMAGE_MAX_BASE64, IMAGE_MAX_SIDE, IMAGE_TYPES, type ImageInput } from '@pelmoria/contract'
import { draw, encode } from './canvas'
import { readBase64 } from './read-file'
import { bytesOf } from './save-file'

const JPEG_QUALITY = 0.85

export const isSendableImage = (file: File) => IMAGE_TYPES.includes(file.type)

export const dataUrl = ({ mediaType, data }: ImageInput) => `data:${mediaType};base64,${data}`

/** The picture as it is when it may be sent so; otherwise a smaller one. */
export const toImageInput = async (file: File): Promise<ImageInput> => {
  const plain = { mediaType: file.type, data: await readBase64(file) }
  const bitmap = await decode(file)
  if (!bitmap) return plain
  try {
    const larger = Math.max(bitmap.width, bitmap.height)
    if (larger <= IMAGE_MAX_SIDE && plain.data.length <= IMAGE_MAX_BASE64) return plain
    return await drawn(bitmap, file.type === 'image/jpeg')
  } finally {
    bitmap.close()
  }
}

/** Gemini refuses a message with a GIF. Of a moving picture the other agents see no more than the beginning either. */
export const asStill = async (image: ImageInput): Promise<ImageInput> => {
  const bitmap = image.mediaType === 'image/gif' && (await decode(new Blob([bytesOf(image.data)])))
  return bitmap ? drawn(bitmap).finally(() => bitmap.close()) : image
}

/** A photo as PNG would take up the room of several in its message. */
const drawn = async (bitmap: ImageBitmap, isPhoto = false): Promise<ImageInput> => {
  const canvas = draw(bitmap, bitmap.width, bitmap.height, IMAGE_MAX_SIDE)
  const png = isPhoto ? undefined : await encode(canvas, 'image/png')
  return png && png.data.length <= IMAGE_MAX_BASE64 ? png : encode(canvas, 'image/jpeg', JPEG_QUALITY)
}

/** Null for a picture that this page cannot read; the agent may be able to. */
const decode = async (file: Blob): Promise<ImageBitmap | null> => {
  try {
    return await createImageBitmap(file)
  } catch {
    return null
  }
}
