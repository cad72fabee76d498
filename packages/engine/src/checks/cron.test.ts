/*
 * Tests the parser, the wording and the search for slots, first with chosen cases and then with
 * random schedules against another cron library. The code under test works in local time, so tests
 * that depend on a zone call `inZone` before they create dates.
 */
import { CronExpressionParser } from 'cron-parser'
import { expect, onTestFinished, test, vi } from 'vitest'
import { HOUR, june } from '../../testing/checks-engine'
import { type Cron, describeSchedule, nextAt, parseCron, previousAt } from './cron'

/**
 * For valid expressions only: the cast hides the null that `parseCron` returns for others.
 */
const cron = (expression: string) => parseCron(expression) as Cron

const inZone = (zone: string) => {
  vi.stubEnv('TZ', zone)
  onTestFinished(() => void vi.unstubAllEnvs())
}

// Besides values out of range, these are a step of 0, which would never advance, a range that runs
// backwards, an empty list item, names, and four or six fields instead of five. The empty text
// splits into one empty field.
test.each([
  ...['60 * * * *', '* 24 * * *', '* * 0 * *', '* * * 13 *', '* * * * 8', '*/0 * * * *', '5-1 * * * *'],
  ...['1,,2 * * * *', '0 9 * * MON', '0 9 * *', '0 0 9 * * *', '*-5 * * * *', ''],
])('"%s" is no schedule', (expression) => expect(parseCron(expression)).toBeNull())

// 7 counts as Sunday and becomes 0, so '6,7' reads with Sunday first. The last group has no
// wording and comes back unchanged.
test.each([
  ['00 05 * * *', '매일 05:00'],
  ['30 8 * * 1-5', '평일 08:30'],
  ['0 9 * * 6,7', '매주 일·토 09:00'],
  ['0 9 * * 0-6', '매일 09:00'],
  ['0 9 01 * *', '매월 1일 09:00'],
  ...['*/15 * * * *', '0 9 1 * 1', '0 9 1,15 * *', '0 9 * 3 *'].map((same) => [same, same]),
])('"%s" reads "%s"', (expression, words) => expect(describeSchedule(expression)).toBe(words))

test('the search for slots has its limits', () => {
  const daily = cron('0 9 * * *')
  // The search starts at the next full minute, 09:01, so the slot of the current minute does not
  // count again.
  expect(nextAt(daily, june(1, 9) + 30_000)).toBe(june(2, 9))
  expect(previousAt(daily, june(1, 9) + 30_000, 6 * HOUR)).toBe(june(1, 9))
  // The limit is inclusive: 09:00 is exactly six hours before 15:00 and is found, but at 16:00 it
  // is seven hours old.
  expect(previousAt(daily, june(1, 15), 6 * HOUR)).toBe(june(1, 9))
  expect(previousAt(daily, june(1, 16), 6 * HOUR)).toBeNull()
  expect(previousAt(cron('0 23 * * *'), june(2, 1), 6 * HOUR)).toBe(june(1, 23))
  expect(nextAt(cron('0 9 29 2 *'), june(1, 9))).toBeNull()
  // "*/2" restricts the day field, unlike "*". So this matches odd days or Mondays.
  expect(nextAt(cron('0 9 */2 * 1'), june(7, 10))).toBe(june(8, 9))
})

test('a time that the clock skips runs an hour later, and one that it repeats runs once', () => {
  inZone('America/New_York')
  // The clock jumps from 02:00 to 03:00, so 02:30 becomes 03:30 summer time, which is 07:30Z.
  expect(nextAt(cron('30 2 * * *'), Date.parse('2026-03-08T06:00Z'))).toBe(Date.parse('2026-03-08T07:30Z'))
  const first = Date.parse('2026-11-01T05:30Z')
  expect(nextAt(cron('30 1 * * *'), first - HOUR)).toBe(first)
  // 06:00Z is 01:00 for the second time that day. The repeated 01:30 at 06:30Z is passed over, and
  // the next slot is a day later.
  expect(nextAt(cron('30 1 * * *'), first + HOUR / 2)).toBe(Date.parse('2026-11-02T06:30Z'))
  const late = Date.parse('2026-11-02T04:30Z') // in the 25th hour of the day
  // Midnight plus 24 hours would be only 23:00 here, so the search has to go by calendar days.
  expect(previousAt(cron('30 23 * * *'), late, 1)).toBe(late)
})

/** A seeded generator, so that every run tests the same numbers. */
const randomInts = (seed: number) => (low: number, high: number) => {
  // The product stays far below 2^53, so the arithmetic is exact and gives the same numbers
  // everywhere.
  seed = (seed * 48_271) % 2_147_483_647
  return low + (seed % (high - low + 1))
}

// Seoul does not change its clock and serves as the control. The other dates are days on which the
// zone's clock changes.
test.each([
  ['Asia/Seoul', '2028-02-29', '2026-12-31'],
  ['America/New_York', '2026-03-08', '2026-11-01'],
  ['Europe/Berlin', '2026-03-29', '2026-10-25'],
  ['Australia/Sydney', '2026-04-05', '2026-10-04'],
])('500 random schedules in %s have the next times of an independent library', (zone, ...days) => {
  inZone(zone)
  const int = randomInts(zone.length * 7919)
  // Gives '*' in `stars` of ten cases. Otherwise `from` is below `to`, so each form is valid.
  const field = (low: number, high: number, stars: number): string => {
    if (int(1, 10) <= stars) return '*'
    const from = int(low, high - 1)
    const to = int(from + 1, high)
    const step = int(2, 7)
    return [from, `${from},${to}`, `${from}-${to}`, `${from}-${to}/${step}`, `*/${step}`, `${from}/${step}`][
      int(0, 5)
    ] as string
  }
  /** Around a clock change, in the repeated or skipped hour, cron libraries give different results. */
  const nearChange = (time: number) =>
    new Date(time - HOUR).getTimezoneOffset() !== new Date(time + HOUR).getTimezoneOffset()

  let compared = 0
  let acrossChange = 0
  for (let count = 0; count < 500; count++) {
    const dayFields = [field(1, 28 + int(0, 3), 6), field(1, 12, 8), field(0, 6, 6)]
    const expression = [field(0, 59, 1), field(0, 23, 1), ...dayFields].join(' ')
    const monthEnd = new Date(2026, int(1, 30), 1).getTime()
    // Starts up to 48 hours before one of the two dates or a month's start, in turn, so that the
    // search often has to cross it.
    let after = ([...days.map(Date.parse), monthEnd][count % 3] as number) - int(0, 48 * 3600) * 1000
    for (let slots = 0; slots < 3; slots++) {
      const ours = nextAt(cron(expression), after)
      if (ours === null) break // no slot, as for the 31st of a short month
      const theirs = CronExpressionParser.parse(expression, { currentDate: after }).next().getTime()
      if (![after, ours, theirs].some(nearChange)) {
        expect(new Date(ours), `${expression} after ${new Date(after)}`).toEqual(new Date(theirs))
        compared++
        if (new Date(after).getTimezoneOffset() !== new Date(ours).getTimezoneOffset()) acrossChange++
      }
      after = ours
    }
  }
  // At most 1500 comparisons are possible. The bound makes sure that skipped ones do not leave the
  // test empty.
  expect(compared).toBeGreaterThan(1400)
  expect(acrossChange > 50).toBe(zone !== 'Asia/Seoul')
})
