/*
 * Jobs that read picture files, edit the decoded pixels and encode the result again. Composing
 * stacks layers on one canvas, masking turns a plane into a picture per input, and cutting out
 * applies a mask file to the alpha channel.
 */
import type { LayerPlacement, Size } from '@pelmoria/contract'
import type { MediaBytes } from '../../flow/media-bytes'
import { changeEach, type PictureFile, png, readRaster } from '../../media/raster-files'
import { planeToRaster } from '../plane'
import { addLayer, onColor, plainCanvas } from './compose'
import { cutOut } from './cut-out'
import { type MaskParams, makeMask } from './make-mask'
import { readMask } from './masked-area'

interface Composition {
  /** A picture, or the size of a plain canvas. */
  base: PictureFile | Size
  background?: unknown
  /** From the bottom up. */
  layers: { image: PictureFile; placement: LayerPlacement }[]
}

export const EDIT_JOBS = {
  composeImage: async ({ base, background, layers }: Composition): Promise<MediaBytes> => {
    // A `path` tells a file from a plain size. Without a valid background the decoded base itself
    // becomes the canvas and is drawn on.
    const canvas =
      'path' in base ? onColor(await readRaster(base), background) : plainCanvas(base, background)
    // Order matters, as addLayer blends into what the canvas already holds.
    for (const { image, placement } of layers) addLayer(canvas, await readRaster(image), placement)
    return png(canvas)
  },

  maskImages: (given: { images: PictureFile[]; mask: MaskParams }): Promise<MediaBytes[]> =>
    changeEach(given.images, (picture) => planeToRaster(makeMask(picture, given.mask))),

  cutOutImage: async (given: {
    image: PictureFile
    mask: PictureFile
    invert?: boolean
  }): Promise<MediaBytes> => {
    const picture = await readRaster(given.image)
    // The picture is decoded first because readMask takes it too; cutOut expects both in the same
    // size.
    return png(cutOut(picture, await readMask(given.mask, picture), given.invert))
  },
}
