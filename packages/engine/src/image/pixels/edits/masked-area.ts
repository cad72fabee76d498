import { type PictureFile, readRaster } from '../../media/raster-files'
import { blur } from '../blur'
import { grow } from '../grow'
import { planeTo, rasterToPlane } from '../plane'
import type { Plane, Raster } from '../raster'
import { aroundPicture, type Extent, outpaintBox, stretchEdges } from './extend'

/** The area for a model to repaint: the white part of a mask, or the area around a picture. */
export type MaskedArea = {
  image: PictureFile
  /** Radius of the soft edge in pixels. */
  feather?: number
} & ({ mask: PictureFile } | { extent: Extent })

interface MaskedPicture {
  picture: Raster
  /** 1 means repaint. */
  mask: Plane
  feather: number
}

export const readMask = async (file: PictureFile, { width, height }: Raster): Promise<Plane> =>
  planeTo(rasterToPlane(await readRaster(file)), width, height)

/** A share of the shorter side, in pixels. */
const shareInPixels = ({ width, height }: Raster, share: number): number =>
  Math.max(1, Math.round(share * Math.min(width, height)))

export const readMaskedArea = async (area: MaskedArea): Promise<MaskedPicture> => {
  const picture = await readRaster(area.image)
  if ('mask' in area) {
    const mask = await readMask(area.mask, picture)
    return { picture, mask, feather: area.feather ?? shareInPixels(picture, 0.006) }
  }
  // The model also repaints a narrow strip of the picture, to hide the seam.
  const overlap = shareInPixels(picture, 0.02)
  const box = outpaintBox(picture, area.extent)
  return {
    picture: stretchEdges(picture, box),
    mask: grow(aroundPicture(picture, box), overlap),
    feather: area.feather ?? overlap,
  }
}

/** The share of the repainted picture at each pixel. */
export const blendWeights = ({ mask, feather }: MaskedPicture): Plane =>
  feather > 0 ? blur(mask, feather) : mask
