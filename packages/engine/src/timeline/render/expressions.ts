// Formats numbers and animations for ffmpeg.
import { fpsFraction, frameOf, type KeyProp, secondsOf, type TimelineKey } from '@pelmoria/contract'

/** With six decimals, since ffmpeg counts microseconds and does not support exponents everywhere. */
export const f6 = (value: number): string => value.toFixed(6)

export const rateOf = (fps: number): string => {
  const [frames, per] = fpsFraction(fps)
  return per === 1 ? `${frames}` : `${frames}/${per}`
}

/** The time at which a frame begins, in seconds. */
export const secs = (frame: number, fps: number): string => f6(secondsOf(frame, fps))

/**
 * The seconds from the start of one frame to that of another. Subtracts the rounded times, so that rounding errors do
 * not add up.
 */
export const lengthOf = (from: number, to: number, fps: number): string =>
  f6(Number(secs(to, fps)) - Number(secs(from, fps)))

export const even = (size: number): number => Math.max(2, Math.round(size / 2) * 2)

/**
 * The ffmpeg expression for an animated property, with the same values as `keyValue`. `tau` is the expression for the
 * seconds since the clip's start. Undefined when no key sets the property.
 */
export const keyExpr = (
  keys: readonly TimelineKey[] = [],
  prop: KeyProp,
  tau: string,
  fps: number,
): string | undefined => {
  const points = keys.flatMap((key) => {
    const value = key[prop]
    return typeof value === 'number' ? [{ t: secondsOf(frameOf(key.t, fps), fps), value }] : []
  })
  const [first] = points
  if (!first) return undefined
  const ramps = points.slice(1).map((b, i) => {
    const a = points[i] ?? first
    return `+(${f6(b.value - a.value)})*clip((${tau}-${f6(a.t)})/${f6(b.t - a.t)}\\,0\\,1)`
  })
  return f6(first.value) + ramps.join('')
}
