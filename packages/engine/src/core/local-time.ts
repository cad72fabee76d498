/** The local time of day on the calendar day that lies `days` after the one of `now`. */
export const localTime = (now: number, days: number, hour = 0, minute = 0): number => {
  const date = new Date(now)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days, hour, minute).getTime()
}

/** The local calendar day as YYYY-MM-DD. */
export const localDate = (now: number): string =>
  new Date(now - new Date(now).getTimezoneOffset() * 60_000).toISOString().slice(0, 10)
