const DAY_TERM = /(?<=^|[\s({-])(after|newer|before|older):(\d{4})[-/](\d{1,2})[-/](\d{1,2})(?=$|[\s)}])/gi

/** Replaces days in a Gmail search by their midnight on this PC, since Gmail reads them in California's time zone. */
export const withLocalDays = (query: string): string =>
  query.replace(DAY_TERM, (_, word: string, year: string, month: string, day: string) => {
    const midnight = new Date(Number(year), Number(month) - 1, Number(day)).getTime()
    return `${/^(after|newer)$/i.test(word) ? 'after' : 'before'}:${midnight / 1000}`
  })
