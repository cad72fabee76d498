import { frameOf, twoDigits } from '@pelmoria/contract'

/** "00:01:02:03": hours, minutes, seconds and frames, counting every frame. */
export const timecode = (seconds: number, fps: number): string => {
  const rate = Math.round(fps)
  const frame = frameOf(Math.max(0, seconds), fps)
  const whole = Math.floor(frame / rate)
  return [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60, frame % rate]
    .map(twoDigits)
    .join(':')
}

/** "1:05", for the ruler. */
export const short = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${twoDigits(Math.floor(seconds % 60))}`

export const titleOf = (file: string): string => file.replace(/\.json$/i, '')

/** Seconds rounded to hundredths, as sliders show them. */
export const toHundredths = (seconds: number): number => Math.round(seconds * 100) / 100
