/*
 * Follows a sheet file from its JSON text to what the grid shows: the file is read into tabs of
 * limited size, and cells, formats, choices and computed values are then taken from those. The
 * tables for typed text cover the opposite way, from what somebody enters to the value that is
 * stored.
 */
import { expect, test } from 'vitest'
import skill from '../../../../../plugins/pelmoria/skills/sheets/SKILL.md?raw'
import { cellOf, sheetOf, valuesOf } from '../../../testing/sheet-files'
import { FUNCS } from '../formula/functions'
import { display, type NumFormat } from './cell-format'
import { parseTyped } from './cell-text'
import { formatAt } from './format-at'
import { parseSheet, type SheetFile, serializeSheet } from './sheet-file'
import { exceedsLimits, gridSize, optionsAt, sheetChanges, storedText } from './tab-queries'

test('only what is no JSON object is unreadable', () => {
  expect(parseSheet('{')).toEqual({ error: 'JSON으로 읽지 못했어요' })
  expect(parseSheet('[]')).toEqual({ error: 'JSON 객체가 아니에요' })
  // Each of these gets one empty first tab. The top-level cells in the third text are dropped,
  // because a file with a list of tabs is not in the older form. The field named error in the
  // fourth stays inside json, where unreadableSheet does not look.
  for (const text of ['{}', '{"tabs":[]}', '{"tabs":[null],"cells":{"A1":1}}', '{"error":"x"}'])
    expect(parseSheet(text)).toMatchObject({ title: '', tabs: [{ name: '시트1', cells: new Map() }] })
})

test('the older form becomes one tab', () => {
  const sheet = parseSheet('{"note":1,"cells":{"A1":5},"widths":{"A":50}}') as SheetFile
  expect(JSON.parse(serializeSheet(sheet))).toEqual({
    note: 1,
    tabs: [{ name: '시트1', cells: { A1: 5 }, widths: { A: 50 } }],
  })
})

test('a large file from the agent stays small enough to be saved', () => {
  const cells = Object.fromEntries(Array.from({ length: 50_000 }, (_, row) => [`A${row}`, row]))
  const text = JSON.stringify({ tabs: [{ name: 'a', cells }] })
  expect(serializeSheet(parseSheet(text) as SheetFile)).toHaveLength(text.length)
})

test('the reader takes what it can use', () => {
  const { tabs } = sheetOf(
    {
      name: ' Q ',
      cells: {
        a1: 1,
        $B$1: { v: 5 },
        C1: { value: 'x' },
        A1: 2,
        D1: [],
        BA1: 1,
        A2001: 1,
        E1: 'x'.repeat(12_000),
      },
      format: {
        'a1:c3': { bold: true, num: 'constructor', fill: 'red' },
        B2: { bold: false },
        'A:A': { bold: true },
      },
      options: { 'A1:A9': ['가'], A2: ['예', 3, true], A3: '아니오' },
      widths: { a: 30, B: 99.6, AAA: 100, C: '100' },
    },
    { name: 'Q' },
    { name: 'Q' },
    {},
  )
  const [tab] = tabs
  expect(tabs.map(({ name }) => name)).toEqual(['Q', 'Q (2)', 'Q (2) (2)', '시트4'])
  // A1 stands first because a1 has already made its entry, and the later spelling only replaces
  // the value. D1 holds no usable value, BA is the 53rd column of 52, and row 2001 is one too
  // many.
  expect([...tab.cells.keys()]).toEqual(['A1', 'B1', 'C1', 'E1'])
  expect([...tab.cells.values()].map(({ value }) => value)).toEqual([2, 5, 'x', 'x'.repeat(10_000)])
  expect(formatAt(tab, cellOf('B2'))).toEqual({ bold: false, fill: 'red' })
  // A2 has its own list, in which 3 becomes a text and true is left out. The entry for A3 is no
  // list, so the one for A1:A9 applies.
  expect(['A2', 'A3', 'B1'].map((ref) => optionsAt(tab, cellOf(ref)))).toEqual([
    ['예', '3'],
    ['가'],
    undefined,
  ])
  expect(Object.fromEntries(tab.widths)).toEqual({ A: 40, B: 100 })
})

test('a formula over cells that the limits cut off has no wrong result', () => {
  const cells = {
    A1: 1,
    A2001: 2,
    B1: '=SUM(A1:A5000)',
    B2: '=SUM(A1:A2000)',
    B3: '=IFERROR(SUMIF(매출!A1:A2001,">0"),0)',
  }
  const sheet = sheetOf({ name: '매출', cells })
  expect(exceedsLimits(sheet)).toBe(true)
  // A total without the cut-off A2001 would look right and be wrong, so a range that reaches it
  // gives #REF!, and IFERROR must not hide that. B2 ends at row 2000 and counts as usual.
  expect(valuesOf(sheet, 'B1', 'B2', 'B3')).toEqual(['#REF!', 1, '#REF!'])
  expect(exceedsLimits(sheetOf({ cells: { A1: '=SUM(A1:A9000)', A2001: null } }))).toBe(false)
})

test.each<[string, unknown, unknown]>([
  ['1,234.5', 1234.5, 1234.5],
  ['-05', -5, -5],
  ['0', 0, 0],
  ['.5', '.5', 0.5],
  ['007', '007', '007'],
  ['12.', '12.', '12.'],
  ['1e3', '1e3', '1e3'],
  ['-', '-', '-'],
  ['1,3,5', '1,3,5', '1,3,5'],
  ['123456789012345678', '123456789012345678', '123456789012345678'],
  ['True', true, 'True'],
  [' 말 ', ' 말 ', ' 말 '],
  [' =1 ', '=1', ' =1 '],
  ['=ABS(SUM(3,4', '=ABS(SUM(3,4))', '#ERROR!'],
  ['=SUM(', '=SUM(', '#ERROR!'],
  ['=', '=', '='],
  ['  ', null, '  '],
])('"%s" typed, and as a text in the file', (text, stored, computed) => {
  expect(parseTyped(text)).toBe(stored)
  // A file is not read like typing: here True stays a text, so does a formula with a space before
  // it, and missing brackets are not added.
  expect(valuesOf(sheetOf({ cells: { A1: text } }), 'A1')).toEqual([computed])
})

// Dates are stored as days, 46380 for 2026-12-24. Years of two digits can mean either century, 26
// for 2026 and 85 for 1985, and a day that does not exist, such as February 30, stays a text. As a
// percent, 15 and 0.15 both give 0.15.
test.each<[string, NumFormat, unknown]>([
  ['-₩38,500', 'krw', -38500],
  ['₩-38,500', 'krw', -38500],
  ['38,500원', 'krw', 38500],
  ['38,500원', 'number', 38500],
  ['$20.00', 'krw', '$20.00'],
  ['$20.00', 'usd', 20],
  ['12.5%', 'percent', 0.125],
  ['15', 'percent', 0.15],
  ['0.15', 'percent', 0.15],
  ['2026-12-24', 'date', 46380],
  ['2026. 3. 4.', 'date', 46085],
  ['20261224', 'date', 46380],
  ['26.12.24', 'date', 46380],
  ['26년 3월 4일', 'date', 46085],
  ['85. 3. 1.', 'date', 31107],
  ['2026년 3월 4일', 'date', 46085],
  ['2026-02-30', 'date', '2026-02-30'],
  ['2026-00-05', 'date', '2026-00-05'],
  ['46380', 'date', 46380],
  ['2026-12-24', 'text', '2026-12-24'],
  ['1101', 'text', '1101'],
])('"%s" typed into a cell of the format %s', (text, num, stored) =>
  expect(parseTyped(text, num)).toBe(stored),
)

test.each(['12/5', '12.05', '12월 5일'])('%s typed into a cell for dates is a day of this year', (text) =>
  expect(parseTyped(text, 'date')).toBe(parseTyped(`${new Date().getFullYear()}-12-05`, 'date')),
)

// The text offered for editing must carry more than the grid shows: 46380.5 as a date shows only
// its day, and reading that back would lose the half.
test.each<[number, NumFormat]>([
  [0.07, 'percent'],
  [1.5, 'percent'],
  [46380, 'date'],
  [46380.5, 'date'],
  [1200, 'krw'],
])('an edit of %s as %s that changes nothing gives it back', (value, num) => {
  const [tab] = sheetOf({ cells: { A1: value }, format: { A1: { num } } }).tabs
  expect(parseTyped(storedText(tab, cellOf('A1')), num)).toBe(value)
})

test('an item number shows as it was typed, and counts as a number', () => {
  const sheet = sheetOf({ cells: { A1: '1.10', A2: '=A1+1' }, format: { 'A1:A2': { num: 'text' } } })
  expect(valuesOf(sheet, 'A1', 'A2')).toEqual(['1.10', 2.1])
})

// Halves round upwards, so 999.5 becomes 1,000 but -999.5 becomes -999, and minus zero loses its
// sign. A JavaScript Date cannot hold 2e8 days, so that number shows its plain digits.
test.each<[number | boolean, NumFormat | undefined, string]>([
  [1000000.1234567, undefined, '1,000,000.123457'],
  [-0, undefined, '0'],
  [999.5, 'krw', '₩1,000'],
  [-999.5, 'krw', '₩-999'],
  [-0.4, 'krw', '₩0'],
  [true, 'krw', 'TRUE'],
  [0.5, 'usd', '$0.50'],
  [0.125, 'percent', '12.5%'],
  [1, 'date', '1899-12-31'],
  [45000.75, 'date', '2023-03-15'],
  [2e8, 'date', '200000000'],
  [1234.5, 'text', '1234.5'],
])('%s as %s shows %s', (value, num, shown) => expect(display(value, { num })).toBe(shown))

test('the grid has room after the last cell, within the limits', () => {
  const sizeWith = (ref: string) => gridSize(sheetOf({ cells: { [ref]: null } }).tabs[0])
  expect(['A1', 'J40', 'AZ2000'].map(sizeWith)).toEqual([
    { cols: 8, rows: 30 },
    { cols: 11, rows: 45 },
    { cols: 52, rows: 2000 },
  ])
})

test('changed cells are the new, the different and the removed', () => {
  const before = sheetOf({ name: 'a', cells: { A1: 1, A2: 2, A3: 3 } }, { name: 'gone', cells: { A1: 1 } })
  const next = sheetOf({ name: 'a', cells: { A1: 1, A2: '2', A4: null } }, { name: 'new', cells: { A1: 1 } })
  // The number 2 and the text "2" differ, and a new cell counts even if it is null. Cells of a tab
  // that is gone are not listed.
  expect([...sheetChanges(before, next)].sort()).toEqual(['a!A2', 'a!A3', 'a!A4', 'new!A1'])
  expect(sheetChanges(undefined, next).size).toBe(0)
})

test("the skill's example loads and computes, and the skill names every function", () => {
  // The match is greedy and crosses lines, so it runs to the last code fence in the skill. Another
  // fenced block after the example would end up in the JSON and make it unreadable.
  const sheet = parseSheet(/```json\n(.+)```/s.exec(skill)?.[1] ?? '') as SheetFile
  const [tab] = sheet.tabs
  const [total = null] = valuesOf(sheet, 'D4')
  expect(display(total, formatAt(tab, cellOf('D4')))).toBe('₩187,000,000')
  expect(optionsAt(tab, cellOf('E2'))).toContain(storedText(tab, cellOf('E2')))
  expect(display(46023, { num: 'date' })).toBe(/46023 is ([\d-]+)/.exec(skill)?.[1])
  // The space and the comma keep a name from being found inside a longer one, as SUM would be in
  // SUMIF.
  for (const name of FUNCS.keys()) expect(skill).toContain(` ${name},`)
})
