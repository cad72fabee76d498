/*
 * Applies edits to sheets and checks the cells and formats that come out, and the edits that take
 * them back. The helper at the top runs edits one by one and compares each result with a fresh
 * reading of its saved text, so the tabs in memory and the json behind them cannot drift apart
 * unnoticed. An edit may carry the tab as its author saw it, which decides where it lands after
 * others have changed the sheet.
 */
import { expect, test } from 'vitest'
import { cellOf, sheetOf } from '../../../testing/sheet-files'
import type { CellFormat } from './cell-format'
import { followCut } from './follow-cut'
import { formatAt } from './format-at'
import { emptySheet, parseSheet, readSheet, type SheetFile, serializeSheet } from './sheet-file'
import { applySheetOp, inverseOf, type SheetOp } from './sheet-op'

const tab = '시트1'
const after = (start: SheetFile, ...ops: SheetOp[]) =>
  ops.reduce((sheet, op) => {
    const edited = applySheetOp(sheet, op)
    expect(parseSheet(serializeSheet(edited))).toEqual(edited)
    return edited
  }, start)
const set = (ref: string, value: string): SheetOp => ({ op: 'set', tab, ref, value })

test('a cell keeps its place, a new one goes last, and no other spelling of it stays', () => {
  const start = sheetOf({ cells: { b1: 1, A1: 2, $B$1: 3, c1: 4, C1: 5 } })
  const { json } = after(start, set('B1', '1,234'), set('a2', 'x'), set('C1', ' ')).tabs[0]
  // Compared as a text because toEqual ignores the order of keys. B1 takes the place of b1, its
  // other spelling $B$1 goes, and a blank text removes both c1 and C1.
  expect(JSON.stringify(json.cells)).toBe('{"B1":1234,"A1":2,"A2":"x"}')
})

test('amounts and shares that are typed into cells without a format are numbers, and show as typed', () => {
  const typed = [
    set('A1', '4,500원'),
    set('A2', '10%'),
    set('A3', '$3'),
    set('A4', '5원짜리'),
    set('A5', '7'),
    set('B1', '5%'),
  ]
  const sheet = sheetOf({ format: { B1: { num: 'number' } } })
  const { json } = after(sheet, ...typed).tabs[0]
  expect(json).toMatchObject({
    cells: { A1: 4500, A2: 0.1, A3: 3, A4: '5원짜리', A5: 7, B1: 0.05 },
    format: { A1: { num: 'krw' }, A2: { num: 'percent' }, A3: { num: 'usd' }, B1: { num: 'percent' } },
  })
})

// biome-ignore format: a table
test.each([
  ['a row above it is new', 'B2', { A1: '순대', B1: 1, A2: '김밥', B2: 2, A3: '라면', B3: '=B2+1', A4: '합계' }, 'B3'],
  ['the row above it is gone', 'B2', { A1: '라면', B1: '=3', A2: '합계' }, 'B1'],
  ['it was changed too', 'A2', { A1: '순대', A2: '김밥', B2: 2, A3: '떡라면', A4: '합계' }, 'A3'],
  ['somebody else has filled it', 'A4', { A1: '김밥', B1: 2, A2: '라면', A3: '합계', A4: '순대', B4: 4 }, 'A5'],
  ['a column before it is new', 'B1', { A1: 1, B1: '김밥', C1: 2, A2: 2, B2: '라면', C2: '=C1+1', B3: '합계' }, 'C1'],
  ['an earlier save has filled it', 'A4', { A1: '김밥', B1: 2, A2: '라면', A3: '합계', A4: '값' }, 'A4'],
])('what was typed in a cell gets there when %s', (_, ref, cells, place) => {
  const [seen] = sheetOf({ cells: { A1: '김밥', B1: 2, A2: '라면', B2: '=B1+1', A3: '합계' } }).tabs
  const now = sheetOf({ cells })
  const typed: SheetOp = { op: 'set', tab, ref, value: '값', seen }
  const edited = after(now, typed)
  // In the fourth case row 4 was blank when the text was typed and now holds 순대, so the text goes
  // on to row 5. In the last case A4 already holds the very text that was typed, so it stays there
  // instead of being entered twice.
  expect(edited.tabs[0].json.cells).toEqual({ ...cells, [place]: '값' })
  expect(after(edited, inverseOf(now, edited, typed) as SheetOp).tabs[0].json.cells).toEqual(cells)
})

test('a formula that was typed counts with the same cells after they have moved', () => {
  const [seen] = sheetOf({ cells: { A1: '세율', A2: '김밥', A3: '라면', A4: '합계' } }).tabs
  const now = sheetOf({ cells: { A1: '세율', A2: '순대', A3: '김밥', A4: '라면', A5: '합계' } })
  const edited = after(now, { op: 'set', tab, ref: 'C4', value: '=SUM(B2:B3)*(1+$B$1)+B4', seen })
  // Row 2 is new, so C4 becomes C5 and the references to rows 2 to 4 go down by one. $B$1 stays
  // because row 1 has not moved, not because of its dollar signs: below, a new first column turns
  // $A$1 into $B$1.
  expect(edited.tabs[0].json.cells).toMatchObject({ C5: '=SUM(B3:B4)*(1+$B$1)+B5' })
  const numbered = sheetOf({ cells: { A1: 1, A2: 2, B1: '세율', B2: '김밥', B3: '라면', B4: '합계' } })
  const beside = after(numbered, { op: 'set', tab, ref: 'B2', value: '=A2&$A$1', seen })
  expect(beside.tabs[0].json.cells).toMatchObject({ C2: '=B2&$B$1' })
})

test('a save keeps what the reader cuts or does not know', () => {
  const file = (A1: number) => ({
    title: '가'.repeat(200),
    owner: '민지',
    tabs: [
      { cells: { A1, B1: 'x'.repeat(12_000), C1: { v: 1, note: '메모' }, BA1: 1 }, frozen: 1 },
      ...Array.from({ length: 20 }, (_, n) => ({ cells: { A1: n } })),
    ],
  })
  // Only A1 may differ. The long title and text, the unknown fields, the cell in column BA and the
  // 21st tab are cut or skipped in the tabs, but survive because edits are applied to the json.
  expect(after(readSheet(file(1)), set('A1', '2')).json).toEqual(file(2))
})

test('tabs are added and renamed, and widths are held within their limits', () => {
  const { tabs } = after(
    emptySheet('표'),
    { op: 'width', tab, col: 'B', width: 900 },
    { op: 'renameTab', tab, name: ' 시트2 ' },
    { op: 'addTab', name: '' },
  )
  expect(tabs.map(({ name }) => name)).toEqual(['시트2', '시트2 (2)'])
  expect(tabs[0].json.widths).toEqual({ B: 600 })
})

test.each<SheetOp>([
  { op: 'set', tab: '없음', ref: 'A1', value: '1' },
  set('A0', '1'),
  { op: 'format', tab, range: 'A:A', format: { bold: true } },
  { op: 'renameTab', tab, name: '시트2' },
  { op: 'renameTab', tab, name: ' ' },
  { op: 'width', tab, col: 'a', width: 100 },
  { op: 'addTab', name: '스물한째' },
])('%j does not apply', (op) => {
  const full = sheetOf(...Array.from({ length: 20 }, () => ({})))
  // toBe asks for the same object, not an equal copy, which lets a caller tell that nothing was
  // applied. The sheet already has the maximum of 20 tabs, so one more is refused, and its second
  // tab has the name 시트2.
  expect(applySheetOp(full, op)).toBe(full)
})

const [BOLD, THIN] = [{ bold: true }, { bold: false }]
/**
 * A num that is present but undefined is a change of its own: it takes the range's own number
 * format away, while a field left out, as in BOLD, is not touched.
 */
const [KRW, USD, AUTO] = [{ num: 'krw' }, { num: 'usd' }, { num: undefined }] as const

// biome-ignore format: a table
test.each<[string, [string, CellFormat][], CellFormat, CellFormat]>([
  ['the last change wins', [['B2', BOLD], ['A1:C3', BOLD], ['B2', THIN]], BOLD, THIN],
  ['a replaced field does not come back', [['B2', USD], ['A1:C3', KRW], ['B2', BOLD]], KRW, { ...KRW, ...BOLD }],
  ['bold leaves the number formats inside alone', [['A1:C3', KRW], ['B2', USD], ['A1:C3', BOLD]], { ...KRW, ...BOLD }, { ...USD, ...BOLD }],
  ['and the range can still go back to automatic', [['A1:C3', KRW], ['B2', USD], ['A1:C3', BOLD], ['A1:C3', AUTO]], BOLD, { ...USD, ...BOLD }],
  ["automatic does not lift a wider range's format", [['A1:C3', KRW], ['B2', AUTO]], KRW, KRW],
])('formats: %s', (_, changes, inA1, inB2) => {
  const ops = changes.map(([range, format]): SheetOp => ({ op: 'format', tab, range, format }))
  const [edited] = after(emptySheet(''), ...ops).tabs
  // Both cells lie in A1:C3, and B2 also has changes of its own. In the second case KRW on the
  // whole range replaces USD in B2, so making B2 bold later must not bring USD back.
  expect(['A1', 'B2'].map((ref) => formatAt(edited, cellOf(ref)))).toEqual([inA1, inB2])
})

test('every edit can be taken back and made again, also after others have written', () => {
  const start = sheetOf(
    { name: tab, cells: { B1: '007', A1: 1, A2001: 5 }, format: { A1: { num: 'krw' } } },
    { cells: { A1: 2 } },
  )
  const edits: SheetOp[] = [
    set('B1', '7'),
    set('C1', '=A1'),
    set('C1', '10%'),
    {
      op: 'put',
      tab,
      cells: [
        ['A1', null],
        ['B1', 8],
        ['D9', '가'],
        ['A2001', 6],
      ],
    },
    { op: 'format', tab, range: 'A1:B2', format: { bold: true } },
    { op: 'addTab', name: '' },
  ]
  for (const edit of edits) {
    const edited = applySheetOp(start, edit)
    // An inverse is made from the states before and after an edit, so the two change places when
    // the inverse is itself inverted.
    const back = inverseOf(start, edited, edit) as SheetOp
    const again = inverseOf(edited, start, back) as SheetOp
    expect(applySheetOp(edited, back)).toEqual(start)
    expect(applySheetOp(applySheetOp(edited, back), again)).toEqual(edited)
    const theirs = set('Z9', 'AI')
    expect(applySheetOp(applySheetOp(edited, theirs), back)).toEqual(applySheetOp(start, theirs))
  }
  const [mine, theirs] = [set('A1', '2'), set('A1', '3')]
  const both = after(start, mine, theirs)
  // The cell holds 3 by now and no longer what the first edit wrote, so taking that edit back must
  // change nothing.
  expect(applySheetOp(both, inverseOf(start, after(start, mine), mine) as SheetOp)).toBe(both)
})

test('formulas of all tabs follow a cell that is cut and pasted, and go back with it', () => {
  const start = sheetOf(
    { name: tab, cells: { B1: '=A1+1', C3: '=A1' } },
    { cells: { A1: `='${tab}'!A1+${tab}!A2+A1`, A2: 5 } },
  )
  const move = { cut: { left: 0, top: 0, right: 0, bottom: 0 }, right: 2, down: 2 }
  const paste: SheetOp = {
    op: 'put',
    tab,
    cells: [['C3', 1]],
    follow: followCut(start.tabs, start.tabs[0], move),
  }
  const pasted = after(start, paste)
  // The cut moves A1 two columns and two rows on, to C3. References to it follow in both tabs, but
  // the plain A1 in the second tab means that tab's own cell and stays. The =A1 that stood in C3
  // is replaced by the paste, and undoing must bring it back.
  expect(pasted.tabs.map(({ json }) => json.cells)).toEqual([
    { B1: '=C3+1', C3: 1 },
    { A1: `='${tab}'!C3+${tab}!A2+A1`, A2: 5 },
  ])
  expect(after(pasted, inverseOf(start, pasted, paste) as SheetOp)).toEqual(start)
})
