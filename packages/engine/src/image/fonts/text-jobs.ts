import type { MediaBytes } from '../flow/media-bytes'
import { changeEach, type PictureFile } from '../media/raster-files'
import { drawText } from './draw-text'
import type { TextParams } from './text-params'

export const TEXT_JOBS = {
  /** Draws the same text on each picture. */
  textOnImages: (given: { images: PictureFile[]; text: TextParams }): Promise<MediaBytes[]> =>
    changeEach(given.images, async (picture) => (await drawText(picture, given.text)).image),
}
