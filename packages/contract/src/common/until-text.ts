const DAY_MS = 86_400_000
const WEEKDAYS = '일월화수목금토'

const dayStart = (ms: number): number => new Date(ms).setHours(0, 0, 0, 0)
export const twoDigits = (count: number): string => String(count).padStart(2, '0')

/** A time for the person, with the date unless it is today. */
export const dateText = (ms: number, now: number): string => {
  const at = new Date(ms)
  const time = `${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}`
  if (dayStart(ms) === dayStart(now)) return time
  return `${at.getMonth() + 1}월 ${at.getDate()}일(${WEEKDAYS[at.getDay()]}) ${time}`
}

/** Like `dateText`, but with "tomorrow". Only for texts that nobody reads later than today. */
export const untilText = (ms: number, now: number): string => {
  const days = Math.round((dayStart(ms) - dayStart(now)) / DAY_MS)
  return days === 1 ? `내일 ${dateText(ms, ms)}` : dateText(ms, now)
}
