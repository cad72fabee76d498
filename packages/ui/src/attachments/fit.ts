import {
  FILES_PER_MESSAGE,
  type FileInput,
  IMAGE_MAX_BASE64,
  IMAGES_PER_MESSAGE,
  type ImageInput,
  MESSAGE_IMAGES_MAX_BASE64,
} from '@pelmoria/contract'
import { UI } from '../texts'

interface Inputs {
  images: ImageInput[]
  files: FileInput[]
}

/**
 * Selects the attachments that fit into one message, with an error text if any do not. `uploaded` is the number of
 * files that the message has already.
 */
export const fit = ({ images, files }: Inputs, uploaded = 0): Inputs & { error: string | null } => {
  const kept: Inputs = { images: [], files: [] }
  let error: string | null = null
  let size = 0

  const addIfFits = <Input extends ImageInput>(list: Input[], input: Input, tooBig: string) => {
    if (size + input.data.length > MESSAGE_IMAGES_MAX_BASE64) error = tooBig
    else {
      list.push(input)
      size += input.data.length
    }
  }
  for (const image of images) {
    if (kept.images.length >= IMAGES_PER_MESSAGE) error = UI.imageTooMany(IMAGES_PER_MESSAGE)
    else if (image.data.length > IMAGE_MAX_BASE64) error = UI.imageTooBig
    else addIfFits(kept.images, image, UI.imageTooBig)
  }
  for (const file of files) {
    if (kept.files.length + uploaded >= FILES_PER_MESSAGE) error = UI.fileTooMany(FILES_PER_MESSAGE)
    else addIfFits(kept.files, file, UI.fileTooBig)
  }
  return { ...kept, error }
}
