import { MAX_PIXELS } from './raster'
import { PICTURE_COPY } from './texts'

/** Throws when a picture would be too large, before memory is allocated. */
export const checkCanvas = (width: number, height: number): void => {
  if (!(width >= 1 && height >= 1 && width * height <= MAX_PIXELS))
    throw new Error(PICTURE_COPY.canvasTooBig(width, height))
}
