import { MAX_PIXELS } from './raster'
import { PICTURE_COPY } from './texts'

/** Fails for a picture that is too large to make, before memory is taken for it. */
export const checkCanvas = (width: number, height: number): void => {
  if (!(width >= 1 && height >= 1 && width * height <= MAX_PIXELS))
    throw new Error(PICTURE_COPY.canvasTooBig(width, height))
}
