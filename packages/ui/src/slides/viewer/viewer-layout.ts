import { stripOf } from '../editor'

const UPRIGHT_BELOW = 640
const ROW_THUMB = 96
/** Below this height, as on a phone on its side, notes under the slide would shrink it to a thumbnail. */
const LOW_BELOW = 400

/** The layout for a viewer of this size, which is 0 by 0 until it has been measured. */
export const viewerLayout = (width: number, height: number) =>
  width > 0 && width < UPRIGHT_BELOW && height > width
    ? { upright: true, low: false, folded: false, thumb: ROW_THUMB }
    : { upright: false, low: height > 0 && height < LOW_BELOW, ...stripOf(width, undefined) }
