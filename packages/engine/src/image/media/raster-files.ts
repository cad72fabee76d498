// Reads the input pictures of pixel jobs and encodes their results.
import { readFile } from 'node:fs/promises'
import type { MediaValue } from '../flow/flow-value'
import type { MediaBytes } from '../flow/media-bytes'
import type { Raster } from '../pixels/raster'
import { decodeShown } from './decode'
import { encodePng } from './png'

export type PictureFile = Pick<MediaValue, 'path' | 'mediaType'>

export const readRaster = async ({ path, mediaType }: PictureFile): Promise<Raster> =>
  decodeShown({ mediaType, data: await readFile(path) })

export const png = (raster: Raster): MediaBytes => ({ mediaType: 'image/png', data: encodePng(raster) })

/** Processes the pictures one by one, because a large one needs much memory. */
export const changeEach = async (
  images: readonly PictureFile[],
  change: (raster: Raster) => Raster | Promise<Raster>,
): Promise<MediaBytes[]> => {
  const changed: MediaBytes[] = []
  for (const image of images) changed.push(png(await change(await readRaster(image))))
  return changed
}
