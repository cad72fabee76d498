// What surrounds the call of a model that changes pictures.
import type { Size } from '@pelmoria/contract'
import type { MediaBytes } from '../../flow/media-bytes'
import { decode } from '../../media/decode'
import { type PictureFile, png, readRaster } from '../../media/raster-files'
import { mix } from '../composite'
import { planeTo, planeToRaster } from '../plane'
import type { Plane, Raster } from '../raster'
import { fit } from '../resize'
import { keyGreen } from './key-green'
import { type MaskedArea, readMaskedArea, seamOf } from './masked-area'
import { scaleTo } from './scale-to'

/** The longest side of a picture that goes to a model. */
const SEND_SIDE = 2048

const toSend = (picture: Raster): Raster => {
  const { width, height } = fit(picture, SEND_SIDE)
  return scaleTo(picture, width, height)
}

/** The form in which models with masks of their own take one: transparent where they are to change the picture. */
const withHole = ({ width, height, data }: Raster, mask: Plane): Raster => {
  const cut = new Uint8Array(data)
  for (let i = 0; i < mask.data.length; i++) cut[i * 4 + 3] = mask.data[i]! >= 0.5 ? 0 : 255
  return { width, height, data: cut }
}

/** What a model gets of a picture, whose own size stands beside it. */
interface SentPicture extends Size {
  picture: MediaBytes
}

export const MODEL_EDIT_JOBS = {
  pictureToSend: async ({ image }: { image: PictureFile }): Promise<SentPicture> => {
    const picture = await readRaster(image)
    return { width: picture.width, height: picture.height, picture: png(toSend(picture)) }
  },

  /** The same with its mask: a hole in the picture, or a picture of its own in which white selects. */
  maskedToSend: async (given: {
    area: MaskedArea
    asHole: boolean
  }): Promise<SentPicture & { mask: MediaBytes }> => {
    const { picture, mask } = await readMaskedArea(given.area)
    const sent = toSend(picture)
    const sentMask = planeTo(mask, sent.width, sent.height)
    return {
      width: picture.width,
      height: picture.height,
      picture: png(sent),
      mask: png(given.asHole ? withHole(sent, sentMask) : planeToRaster(sentMask)),
    }
  },

  /** Takes over only what lies in the mask; every other pixel stays the picture's own. */
  mergeMasked: async (given: { area: MaskedArea; answers: MediaBytes[] }): Promise<MediaBytes[]> => {
    const area = await readMaskedArea(given.area)
    const seam = seamOf(area)
    const { width, height } = area.picture
    return given.answers.map((answer) => png(mix(area.picture, scaleTo(decode(answer), width, height), seam)))
  },

  /** A model's cut-out in the size of the picture that it got. */
  finishCutOut: async (given: { answer: MediaBytes; size: Size; onGreen: boolean }): Promise<MediaBytes> => {
    const { width, height } = given.size
    const cut = scaleTo(decode(given.answer), width, height)
    return png(given.onGreen ? keyGreen(cut) : cut)
  },
}
