/** The local time of day on the calendar day that lies `days` after the one of `now`. */
export const localTime = (now: number, days: number, hour = 0, minute = 0): number => {
  const date = new Date(now)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days, hour, minute).getTime()
}

/** The local calendar day as YYYY-MM-DD. */
export const localDate = (now: number): string =>
  new Date(now - new Date(now).getTimezoneOffset() * 60_000).toISOString().slice(0, 10)

/** Has this process follow a change of the PC's time zone, which it reads once only. On Windows it stays with that. */
export const noticeTimeZone = (): void => {
  // The removal of the variable, also of one that is not set, makes it look again.
  if (process.env.TZ === undefined) delete process.env.TZ
}
