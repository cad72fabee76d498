import type { DrawnClip } from '@pelmoria/contract'

/** Whether the clip is visible in one of the frames. Always true without `frames`. */
export const isShown = (
  { start, end, pre, post }: DrawnClip,
  frames: readonly number[] | undefined,
): boolean => frames === undefined || frames.some((frame) => frame >= start - pre && frame < end + post)

/**
 * The parts of a clip that are needed for some frames, so that a late frame of a long recording does not require all
 * frames before it.
 */
export const partsOf = (drawn: DrawnClip, frames: readonly number[] | undefined): DrawnClip[] => {
  if (!frames) return [drawn]
  const { start, end, pre, post, fadeIn, fadeOut } = drawn
  const wanted = frames.filter((frame) => isShown(drawn, [frame]))
  // Keep fades complete, since ffmpeg counts their frames.
  const risen = start - pre + fadeIn
  const falls = end + post - (fadeOut > 0 ? fadeOut + 1 : 0)
  if (risen > falls) return wanted.length > 0 ? [drawn] : []
  const still = { ...drawn, fadeIn: 0, fadeOut: 0 }
  return [
    ...(wanted.some((frame) => frame < risen) ? [{ ...still, post: risen - end, fadeIn }] : []),
    ...wanted
      .filter((frame) => frame >= risen && frame < falls)
      .map((frame) => ({ ...still, pre: start - frame, post: frame + 1 - end })),
    ...(wanted.some((frame) => frame >= falls) ? [{ ...still, pre: start - falls, fadeOut }] : []),
  ]
}
