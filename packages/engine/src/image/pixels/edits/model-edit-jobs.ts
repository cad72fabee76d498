// Prepares pictures for models that edit them, and processes the results.
import type { Size } from '@pelmoria/contract'
import type { MediaBytes } from '../../flow/media-bytes'
import { decode } from '../../media/decode'
import { type PictureFile, png, readRaster } from '../../media/raster-files'
import { mix } from '../composite'
import { planeTo, planeToRaster } from '../plane'
import type { Plane, Raster } from '../raster'
import { fit } from '../resize'
import { keyGreen } from './key-green'
import { blendWeights, type MaskedArea, readMaskedArea } from './masked-area'
import { scaleTo } from './scale-to'

/** Longest side of a picture that is sent to a model. */
const SEND_SIDE = 2048

const scaledToSend = (picture: Raster): Raster => {
  const { width, height } = fit(picture, SEND_SIDE)
  return scaleTo(picture, width, height)
}

/** A mask for models that accept one: a picture that is transparent where they should repaint. */
const withHole = ({ width, height, data }: Raster, mask: Plane): Raster => {
  const cut = new Uint8Array(data)
  for (let i = 0; i < mask.data.length; i++) cut[i * 4 + 3] = mask.data[i]! >= 0.5 ? 0 : 255
  return { width, height, data: cut }
}

/** A picture as it is sent, with the size of the original. */
interface SentPicture extends Size {
  picture: MediaBytes
}

export const MODEL_EDIT_JOBS = {
  pictureToSend: async ({ image }: { image: PictureFile }): Promise<SentPicture> => {
    const picture = await readRaster(image)
    return { width: picture.width, height: picture.height, picture: png(scaledToSend(picture)) }
  },

  /**
   * Prepares a picture with its mask, which is either a hole in the picture or a separate picture with white for
   * "repaint".
   */
  maskedToSend: async (given: {
    area: MaskedArea
    asHole: boolean
  }): Promise<SentPicture & { mask: MediaBytes }> => {
    const { picture, mask } = await readMaskedArea(given.area)
    const sent = scaledToSend(picture)
    const sentMask = planeTo(mask, sent.width, sent.height)
    return {
      width: picture.width,
      height: picture.height,
      picture: png(sent),
      mask: png(given.asHole ? withHole(sent, sentMask) : planeToRaster(sentMask)),
    }
  },

  /** Merges the repainted area into the picture. All other pixels remain unchanged. */
  mergeMasked: async (given: { area: MaskedArea; answers: MediaBytes[] }): Promise<MediaBytes[]> => {
    const area = await readMaskedArea(given.area)
    const seam = blendWeights(area)
    const { width, height } = area.picture
    return given.answers.map((answer) => png(mix(area.picture, scaleTo(decode(answer), width, height), seam)))
  },

  /** Scales a model's cut-out to the size of the original, and makes a green background transparent. */
  finishCutOut: async (given: { answer: MediaBytes; size: Size; onGreen: boolean }): Promise<MediaBytes> => {
    const { width, height } = given.size
    const cut = scaleTo(decode(given.answer), width, height)
    return png(given.onGreen ? keyGreen(cut) : cut)
  },
}
