// Random formulas with all functions and operators. Each argument has the type that its place expects. That avoids our
// deliberate differences from other programs: texts and booleans used as numbers, single blank cells, the order of
// texts.

const WORDS = ['사과', 'Pear', ' two  words ', 'MiXed', '배 한 상자', 'a"b', 'x;y', 'R&D <1>']

/**
 * Workbooks do not allow this tab name, so the export must change it. A: rising keys; B: numbers; C: words; D: some of
 * each, and blanks.
 */
export const DATA_TAB = {
  name: "'자료 24/25",
  cells: Object.fromEntries(
    Array.from({ length: 20 }, (_, n) => [
      [`A${n + 1}`, n * 3 + 1],
      [`B${n + 1}`, (((n * 37) % 41) - 15) / 4],
      [`C${n + 1}`, WORDS[n % WORDS.length]],
      [`D${n + 1}`, [n - 7, null, WORDS[n % WORDS.length], n * 1.5][n % 4]],
    ]).flat(),
  ),
}

type Make = () => string

/**
 * The same seed and count give the same formulas, so a failing one can be made again. The seed
 * must be positive and no multiple of 2147483647: from 0 the state stays 0, and every draw takes
 * the first choice.
 */
export const randomFormulas = (count: number, seed: number): string[] => {
  let state = seed
  const below = (limit: number) => {
    // The product stays below 2^53, so the arithmetic is exact.
    state = (state * 48_271) % 2_147_483_647
    return state % limit
  }
  // Arguments are evaluated before the draw, so a choice such as `word()` uses up random numbers
  // even if it is not taken.
  const pick = <T>(...choices: T[]) => choices[below(choices.length)] as T
  const call = (name: string, ...args: string[]) => `${name}(${args.join(pick(',', ', ', ';'))})`
  const some = (...makers: Make[]) => Array.from({ length: 1 + below(3) }, () => pick(...makers)())

  let depth = 0
  // `depth` is shared by the three nested makers. The outermost formula is always a branch; at
  // depths 2 and 3 a leaf comes up one time in three; from depth 4 on only leaves are made, which
  // ends the recursion.
  const nested = (leaves: Make[], branches: Make[]) => () => {
    depth++
    const made = pick(...(depth > 3 || (depth > 1 && below(3) === 0) ? leaves : branches))()
    depth--
    return made
  }

  // The tab's name itself begins with an apostrophe, which is doubled within the quotes. Hence
  // three in a row.
  const data = (cells: string) => `'''자료 24/25'!${cells}`
  const cell = (col: string) => data(`${pick('', '$')}${col}${1 + below(20)}`)
  // Starts in rows 1 to 10 and ends in rows 11 to 22, so it is never reversed but may reach two
  // rows past the data.
  const range = (from = pick(...'ABCD'), to = pick(from, 'D')) =>
    data(`${from}${1 + below(10)}:${to}${11 + below(12)}`)
  // Yields `from` up to `from + limit - 1`: `whole(5, -2)` gives -2 to 2.
  const whole = (limit: number, from = 0) => String(from + below(limit))
  const word = () => `"${pick(...WORDS).replaceAll('"', '""')}"`
  const criterion = () => pick(word(), whole(20), `"${pick('>', '<', '>=', '<=', '=', '<>')}${whole(20)}"`)

  // Refers to `text` and `boolean` before they are defined, which works because makers run only in
  // the last statement. The power entry drops its leading minus before a negative exponent:
  // `-3^2^-1*2` becomes `3^2^-1*2`.
  const number: Make = nested(
    [() => whole(30), () => String(below(9999) / 100), () => cell(pick('A', 'B')), () => `${whole(200)}%`],
    [
      () => `${number()}${pick(...'+-*/')}${number()}`,
      () => `(${number()} ${pick(...'+-*/')} ${number()})`,
      () => `-(${number()})`,
      () =>
        `${pick('', '-')}${whole(5, 1)}^${whole(3, 1)}${pick('', '^2', '^-1*2')}`.replace(/^-(.*\^-)/, '$1'),
      () => call(pick('SUM', 'AVERAGE', 'MIN', 'MAX'), ...some(number, range)),
      () => call(pick('COUNT', 'COUNTA'), ...some(range, () => cell('D'))),
      () => call('COUNTBLANK', range()),
      () => call('COUNTIF', range(), criterion()),
      () =>
        call('SUMIF', data(pick('A1:A20', 'C1:C20', 'D1:D20')), criterion(), ...pick([], [data('B1:B20')])),
      () => call(pick('ROUND', 'ROUNDUP', 'ROUNDDOWN'), number(), whole(5, -2)),
      () => call('ABS', number()),
      () => call('LEN', text()),
      () => call('IF', boolean(), number(), number()),
      () => call('IFERROR', number(), number()),
      () => call('VLOOKUP', whole(65), range('A', 'C'), whole(2, 1), ...pick([], ['TRUE'], ['FALSE'])),
    ],
  )
  // The lookup asks for the word in capitals, so `PEAR` has to match `Pear`. IFERROR supplies
  // another text when nothing is found.
  const text: Make = nested(
    [word, () => cell('C')],
    [
      () => `${text()}&${pick(text, () => cell('A'))()}`,
      () => call(pick('UPPER', 'LOWER', 'TRIM'), text()),
      () => call(pick('LEFT', 'RIGHT'), text(), ...pick([], [whole(8)])),
      () => call('MID', text(), whole(6, 1), whole(6)),
      () => call('CONCAT', ...some(text, range)),
      () => call('CONCATENATE', ...some(text, () => cell('D'))),
      () => call('IF', boolean(), text(), text()),
      () => call('IFERROR', call('VLOOKUP', word().toUpperCase(), range('C', 'C'), '1', 'FALSE'), text()),
    ],
  )
  const boolean: Make = nested(
    [() => pick('TRUE', 'FALSE'), () => `${cell('B')}>0`],
    [
      () => `${number()}${pick('=', '<>', '<', '>', '<=', '>=')}${number()}`,
      () => `${text()}${pick('=', '<>')}${text()}`,
      // Other programs also evaluate the arguments after the one that decides, and return their errors.
      () => call(pick('AND', 'OR'), ...some(() => call('IFERROR', boolean(), 'FALSE'))),
      () => call('NOT', boolean()),
    ],
  )
  // Repeated makers act as weights: of six equal chances, numbers have three, texts two and
  // booleans one.
  return Array.from({ length: count }, () => `=${pick(number, number, number, text, text, boolean)()}`)
}
