// Five-field cron expressions, read in the local time of this PC.

export interface Cron {
  /** Ascending, like `hours`. */
  minutes: number[]
  hours: number[]
  days: Set<number>
  months: Set<number>
  /** 0 is Sunday. */
  weekdays: Set<number>
  /** Both day fields are restricted. Then a day matches if either field does. */
  dayOr: boolean
}

/** The allowed ranges: minute, hour, day of the month, month, day of the week. */
const FIELDS = [
  [0, 59],
  [0, 23],
  [1, 31],
  [1, 12],
  [0, 7],
] as const
const ITEM = /^(?:\*|(\d+)(?:-(\d+))?)(?:\/(\d+))?$/
const SEARCH_DAYS = 366
const WEEKDAY = ['일', '월', '화', '수', '목', '금', '토']
const MINUTE_MS = 60_000

export const cronFields = (expression: string): string[] => expression.trim().split(/\s+/)

const fieldValues = (field: string, lowest: number, highest: number): number[] | null => {
  const values = new Set<number>()
  for (const item of field.split(',')) {
    const match = ITEM.exec(item)
    if (!match) return null
    const [, from, to, every] = match
    const low = Number(from ?? lowest)
    // A step without an end, as in "5/10", runs to the highest value.
    const high = Number(to ?? (from === undefined || every !== undefined ? highest : from))
    const step = Number(every ?? 1)
    if (low < lowest || high > highest || low > high || step < 1) return null
    for (let value = low; value <= high; value += step) values.add(value)
  }
  return [...values].sort((a, b) => a - b)
}

export const parseCron = (expression: string): Cron | null => {
  const fields = cronFields(expression)
  if (fields.length !== FIELDS.length) return null
  const [minutes, hours, days, months, weekdays] = FIELDS.map(([lowest, highest], at) =>
    fieldValues(fields[at] ?? '', lowest, highest),
  )
  if (!minutes || !hours || !days || !months || !weekdays) return null
  return {
    minutes,
    hours,
    days: new Set(days),
    months: new Set(months),
    weekdays: new Set(weekdays.map((day) => day % 7)),
    dayOr: fields[2] !== '*' && fields[4] !== '*',
  }
}

const dayMatches = ({ days, months, weekdays, dayOr }: Cron, day: Date): boolean => {
  if (!months.has(day.getMonth() + 1)) return false
  const ofMonth = days.has(day.getDate())
  const ofWeek = weekdays.has(day.getDay())
  return dayOr ? ofMonth || ofWeek : ofMonth && ofWeek
}

/**
 * The slots of one calendar day: the times at which the schedule is due. When the clock changes, a skipped time runs an
 * hour later and a repeated time runs once.
 */
const slotsOf = (cron: Cron, day: Date): number[] => {
  if (!dayMatches(cron, day)) return []
  return cron.hours.flatMap((hour) =>
    cron.minutes.map((minute) =>
      new Date(day.getFullYear(), day.getMonth(), day.getDate(), hour, minute).getTime(),
    ),
  )
}

/** Midnight at the start of the day that is `days` after the day of `time`. */
const dayAfter = (time: number, days: number): Date => {
  const date = new Date(time)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days)
}

/** The first slot in a later minute than `after`; null if there is none within a year. */
export const nextAt = (cron: Cron, after: number): number | null => {
  const start = (Math.floor(after / MINUTE_MS) + 1) * MINUTE_MS
  for (let days = 0; days <= SEARCH_DAYS; days++) {
    const slot = slotsOf(cron, dayAfter(start, days)).find((slot) => slot >= start)
    if (slot !== undefined) return slot
  }
  return null
}

/** The latest slot at or before `at`. Null if it is more than `within` ms earlier. */
export const previousAt = (cron: Cron, at: number, within: number): number | null => {
  const earliest = at - within
  for (let days = 0; dayAfter(at, days + 1).getTime() > earliest; days--) {
    const slot = slotsOf(cron, dayAfter(at, days)).findLast((slot) => slot <= at)
    if (slot !== undefined) return slot >= earliest ? slot : null
  }
  return null
}

const isNumber = (field: string) => /^\d+$/.test(field)
const pad = (field: string) => String(Number(field)).padStart(2, '0')

/** Describes a daily, weekly or monthly schedule in words. Returns any other expression unchanged. */
export const describeSchedule = (expression: string): string => {
  const cron = parseCron(expression)
  const [minute = '', hour = '', day = '', month, weekday] = cronFields(expression)
  if (!cron || !isNumber(minute) || !isNumber(hour) || month !== '*') return expression
  const time = `${pad(hour)}:${pad(minute)}`
  if (day !== '*') return weekday === '*' && isNumber(day) ? `매월 ${Number(day)}일 ${time}` : expression
  const letters = WEEKDAY.filter((_, at) => cron.weekdays.has(at))
  if (letters.length === WEEKDAY.length) return `매일 ${time}`
  return letters.join('') === '월화수목금' ? `평일 ${time}` : `매주 ${letters.join('·')} ${time}`
}
