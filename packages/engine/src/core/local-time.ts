/** The local time of day on the calendar day that lies `days` after the one of `now`. */
export const localTime = (now: number, days: number, hour = 0, minute = 0): number => {
  const date = new Date(now)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days, hour, minute).getTime()
}
