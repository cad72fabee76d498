import type { MediaBytes } from '../flow/media-bytes'
import { changeEach, type PictureFile } from '../media/raster-files'
import { drawText, missingEmoji } from './draw-text'
import type { TextParams } from './text-params'

export const TEXT_JOBS = {
  /** For each text, the emoji that cannot be drawn on this PC. */
  missingEmoji: (given: { texts: TextParams[] }): Promise<string[][]> =>
    Promise.all(given.texts.map((text) => missingEmoji(text))),

  /** Draws the same text on each picture. */
  textOnImages: (given: { images: PictureFile[]; text: TextParams }): Promise<MediaBytes[]> =>
    changeEach(given.images, async (picture) => (await drawText(picture, given.text)).image),
}
