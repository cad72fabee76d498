import type { DrawnClip } from '@pelmoria/contract'

/** Whether one of the frames shows the clip. Without frames all of them are wanted. */
export const isShown = (
  { start, end, pre, post }: DrawnClip,
  frames: readonly number[] | undefined,
): boolean => frames === undefined || frames.some((frame) => frame >= start - pre && frame < end + post)
