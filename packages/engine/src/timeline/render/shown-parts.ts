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
export const neededParts = (drawn: DrawnClip, frames: readonly number[] | undefined): DrawnClip[] => {
  if (!frames) return [drawn]
  const { start, end, pre, post, fadeIn, fadeOut } = drawn
  const wanted = frames.filter((frame) => isShown(drawn, [frame]))
  // Keep fades complete, since ffmpeg counts their frames.
  const fadeInEnd = start - pre + fadeIn
  const fadeOutStart = end + post - (fadeOut > 0 ? fadeOut + 1 : 0)
  if (fadeInEnd > fadeOutStart) return wanted.length > 0 ? [drawn] : []
  const withoutFades = { ...drawn, fadeIn: 0, fadeOut: 0 }
  // A part keeps the clip's `start` and `end`. A negative `pre` or `post` makes it shorter than the clip.
  return [
    ...(wanted.some((frame) => frame < fadeInEnd)
      ? [{ ...withoutFades, post: fadeInEnd - end, fadeIn }]
      : []),
    ...wanted
      .filter((frame) => frame >= fadeInEnd && frame < fadeOutStart)
      .map((frame) => ({ ...withoutFades, pre: start - frame, post: frame + 1 - end })),
    ...(wanted.some((frame) => frame >= fadeOutStart)
      ? [{ ...withoutFades, pre: start - fadeOutStart, fadeOut }]
      : []),
  ]
}
