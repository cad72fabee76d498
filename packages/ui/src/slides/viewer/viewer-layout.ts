import { stripOf } from '../editor'

const UPRIGHT_BELOW = 640
const ROW_THUMB = 96
/** In a lower viewer, such as a phone on its side, notes under the slide would leave it the size of a thumbnail. */
const LOW_BELOW = 400

/** By the viewer's own size, which is 0 by 0 until it has been measured. */
export const viewerLayout = (width: number, height: number) =>
  width > 0 && width < UPRIGHT_BELOW && height > width
    ? { upright: true, low: false, folded: false, thumb: ROW_THUMB }
    : { upright: false, low: height > 0 && height < LOW_BELOW, ...stripOf(width, undefined) }
