import { KIT_TEXTS } from './texts'

/** How long ago a time was, in its largest whole unit. A time in the future reads as just now. */
export const ago = (at: number, now: number): string => {
  const minutes = Math.floor((now - at) / 60_000)
  if (minutes < 1) return KIT_TEXTS.justNow
  if (minutes < 60) return KIT_TEXTS.minutesAgo(minutes)
  const hours = Math.floor(minutes / 60)
  return hours < 24 ? KIT_TEXTS.hoursAgo(hours) : KIT_TEXTS.daysAgo(Math.floor(hours / 24))
}
