export const DAY_MS = 86_400_000

/** The local midnight at the start of the day that is `daysBefore` days before `time`. */
export const dayStart = (time: number, daysBefore = 0) => {
  const date = new Date(time)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() - daysBefore).getTime()
}

/**
 * The number of calendar days between two times. Rounded, since a day on which the clocks change does not have 24
 * hours.
 */
export const daysAgo = (time: number, now: number) =>
  Math.max(0, Math.round((dayStart(now) - dayStart(time)) / DAY_MS))
