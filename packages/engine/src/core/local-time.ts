/** A local time on the day that is `days` after the day of `now`. */
export const localTime = (now: number, days: number, hour = 0, minute = 0): number => {
  const date = new Date(now)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days, hour, minute).getTime()
}

/** The local date as YYYY-MM-DD. */
export const localDate = (now: number): string =>
  new Date(now - new Date(now).getTimezoneOffset() * 60_000).toISOString().slice(0, 10)

/**
 * Makes this process use the PC's new time zone after a change, since it reads the time zone only once. Has no effect
 * on Windows.
 */
export const refreshTimeZone = (): void => {
  // Deleting the variable makes Node.js read the time zone again, even if the variable was not set.
  if (process.env.TZ === undefined) delete process.env.TZ
}
