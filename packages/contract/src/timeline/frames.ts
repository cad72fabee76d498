/**
 * The exact frame rate as numerator and denominator. 23.976, 29.97 and 59.94 are rounded forms of 24000/1001,
 * 30000/1001 and 60000/1001.
 */
export const fpsFraction = (fps: number): [number, number] =>
  Number.isInteger(fps) ? [fps, 1] : [Math.ceil(fps) * 1000, 1001]

export const frameOf = (seconds: number, fps: number): number => {
  const [frames, per] = fpsFraction(fps)
  return Math.round((seconds * frames) / per)
}

export const secondsOf = (frame: number, fps: number): number => {
  const [frames, per] = fpsFraction(fps)
  return (frame * per) / frames
}

/** Rounds seconds as they are stored in a timeline. */
export const roundSeconds = (seconds: number): number => Math.round(seconds * 1e4) / 1e4

/** Rounds a time to the start of the nearest frame. */
export const snapSeconds = (seconds: number, fps: number): number =>
  roundSeconds(secondsOf(frameOf(Math.max(0, seconds), fps), fps))
