/*
 * Pixel jobs that apply one size or one crop area to a list of pictures through `changeEach`, and
 * resolve to the resulting media bytes.
 */
import type { MediaBytes } from '../flow/media-bytes'
import { changeEach, type PictureFile } from '../media/raster-files'
import { type CropArea, changeSize, cropTo, type NewSize } from './change-size'

export const SIZE_JOBS = {
  resizeImages: (given: { images: PictureFile[]; size: NewSize }): Promise<MediaBytes[]> =>
    changeEach(given.images, (picture) => changeSize(picture, given.size)),
  cropImages: (given: { images: PictureFile[]; area: CropArea }): Promise<MediaBytes[]> =>
    changeEach(given.images, (picture) => cropTo(picture, given.area)),
}
