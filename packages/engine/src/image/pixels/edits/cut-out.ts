import { clamp01 } from '../clamp'
import type { Plane, Raster } from '../raster'

/**
 * Makes a picture transparent where the mask is 0, or 1 with `invert`. Both have the same size. Hidden colours remain.
 */
export const cutOut = ({ width, height, data }: Raster, mask: Plane, invert = false): Raster => {
  const cut = new Uint8Array(data)
  for (let i = 0; i < mask.data.length; i++) {
    const share = clamp01(invert ? 1 - mask.data[i]! : mask.data[i]!)
    cut[i * 4 + 3] = data[i * 4 + 3]! * share + 0.5
  }
  return { width, height, data: cut }
}
