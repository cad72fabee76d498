import type { DrawnClip } from '@pelmoria/contract'

/** Whether one of the frames shows the clip. Without frames all of them are wanted. */
export const isShown = (
  { start, end, pre, post }: DrawnClip,
  frames: readonly number[] | undefined,
): boolean => frames === undefined || frames.some((frame) => frame >= start - pre && frame < end + post)

/** What has to be drawn of a clip for some frames: one of a long recording must not cost all that lies before it. */
export const partsOf = (drawn: DrawnClip, frames: readonly number[] | undefined): DrawnClip[] => {
  if (!frames) return [drawn]
  const { start, end, pre, post, fadeIn, fadeOut } = drawn
  const wanted = frames.filter((frame) => isShown(drawn, [frame]))
  // ffmpeg counts the frames of a fade, so that each fade is drawn as a whole.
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
