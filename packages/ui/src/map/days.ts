export const DAY_MS = 86_400_000

/** Local midnight of the time's day, or of one so many days before. */
export const dayStart = (time: number, daysBefore = 0) => {
  const date = new Date(time)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() - daysBefore).getTime()
}

/** In calendar days. Rounded, since the day on which the clocks change is no 24 hours long. */
export const daysAgo = (time: number, now: number) =>
  Math.max(0, Math.round((dayStart(now) - dayStart(time)) / DAY_MS))
