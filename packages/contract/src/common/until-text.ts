const DAY_MS = 86_400_000
const WEEKDAYS = '일월화수목금토'

const dayStart = (ms: number): number => new Date(ms).setHours(0, 0, 0, 0)
export const twoDigits = (count: number): string => String(count).padStart(2, '0')

/** A moment as the person reads it, with the day unless it is today. */
export const untilText = (ms: number, now: number): string => {
  const at = new Date(ms)
  const time = `${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}`
  const days = Math.round((dayStart(ms) - dayStart(now)) / DAY_MS)
  if (days === 0) return time
  if (days === 1) return `내일 ${time}`
  return `${at.getMonth() + 1}월 ${at.getDate()}일(${WEEKDAYS[at.getDay()]}) ${time}`
}
