const DAY_TERM = /(?<=^|[\s({-])(after|newer|before|older):(\d{4})[-/](\d{1,2})[-/](\d{1,2})(?=$|[\s)}])/gi

/** Gmail takes a day in a search as one of California's time zone, so days are replaced by times of this PC's zone. */
export const withLocalDays = (query: string): string =>
  query.replace(DAY_TERM, (_, word: string, year: string, month: string, day: string) => {
    const midnight = new Date(Number(year), Number(month) - 1, Number(day)).getTime()
    return `${/^(after|newer)$/i.test(word) ? 'after' : 'before'}:${midnight / 1000}`
  })
