/*
 * Checks typedCell on pairs of small tabs drawn as text: one as it was when somebody typed, one as
 * it is after others have changed it. tabOf turns the drawings into tabs, and the table lists, by
 * cell name in the first tab, the name that the cell has in the second, or undefined if the text
 * has no place left.
 */
import { expect, test } from 'vitest'
import { cellOf, sheetOf } from '../../../testing/sheet-files'
import { refName } from '../formula/refs'
import { typedCell } from './moved-cell'

/** A tab whose rows stand one below the other, with "|" between their cells. */
const tabOf = (text: string) => {
  const cells: Record<string, string | number> = {}
  // Both indexes count from zero, as refName takes them, so the first value of the second line
  // becomes A2. A blank value makes no cell, and what Number cannot read, formulas included, stays
  // a trimmed text.
  for (const [row, line] of text.split('\n').entries())
    for (const [col, value] of line.split('|').entries())
      if (value.trim()) cells[refName({ col, row })] = Number(value) || value.trim()
  return sheetOf({ cells }).tabs[0]
}

const PRICES = `
품목   | 단가 | 수량 | 금액
김밥   | 3000 | 2    | =B2*C2
라면   | 4000 |      | =B3*C3
순대   | 3000 | 2    | =B4*C4
합계   |      |      | =SUM(D2:D4)`.trim()

/**
 * Against PRICES, column B and row 3 are new. 라면 goes from row 3 to 4 and 단가 from column B to C,
 * so B3 becomes C4. In the other direction row 3 is gone: the row above it has moved by 0 and the
 * one below by -1, so it gets no place.
 */
const WITH_ROW_AND_COLUMN = `
품목   | 분류 | 단가 | 수량 | 금액
김밥   | 밥   | 3000 | 2    | =C2*D2
튀김   | 분식 | 3000 | 2    | =C3*D3
라면   | 면   | 4000 |      | =C4*D4
순대   | 분식 | 3000 | 2    | =C5*D5
합계   |      |      |      | =SUM(E2:E5)`.trim()

/**
 * No mark occurs only once, so names cannot help, and the first two rows are equal. Without the
 * first row, the row of X and O goes from 3 to 2, and the blank row 4 follows it, so C4 becomes
 * C3.
 */
const MARKS = `
O | X | O
O | X | O
X | O |  `.trim()

// biome-ignore format: a table
test.each<[rule: string, change: string, before: string, now: string, places: Record<string, string | undefined>]>([
  ['names', 'a row and a column are new', PRICES, WITH_ROW_AND_COLUMN, { A3: 'A4', B3: 'C4', C4: 'D5', B1: 'C1', D5: 'E6', B6: 'C7' }],
  ['names', 'a row and a column are gone', WITH_ROW_AND_COLUMN, PRICES, { A4: 'A3', C4: 'B3', E6: 'D5', C3: undefined, B4: undefined }],
  [
    'names',
    'a column is new and the one typed in has other values',
    PRICES,
    '번호 | 품목 | 단가 | 수량 | 금액\n1 | 김밥 | 3500 | 9 | =1\n2 | 라면 | 4500 | 7 | =1\n3 | 순대 | 3500 | 8 | =1\n | 합계 | | | =1',
    { B3: 'C3', C3: 'D3', C1: 'D1' },
  ],
  [
    'names',
    'the rows are sorted and two headings have other names',
    PRICES,
    '상품 | 단가 | 개수 | 금액\n순대 | 3000 | 2 | =1\n라면 | 4000 | | =1\n김밥 | 3000 | 2 | =1\n합계 | | | =1',
    { A2: 'A4', B4: 'B2', C2: 'C4' },
  ],
  ['crossing lines', 'a row is gone, and the next column reads like this one did', 'O | X\nX | O\nO | X\n  | O', 'X | O\nO | X\n  | O', { A4: 'A3' }],
  ['crossing lines', 'the row has another name', PRICES, PRICES.replace('라면', '떡라면'), { A3: 'A3', B3: 'B3', C3: 'C3' }],
  ['equal lines', 'a row of marks is gone', MARKS, MARKS.slice(MARKS.indexOf('\n') + 1), { A3: 'A2', C4: 'C3' }],
  ['equal lines', 'a row above two equal ones is new', 'O | O\nO | O', 'X |\nO | O\nO | O', { A1: 'A2', A2: 'A3' }],
  ['neighbours', 'rows that cannot be told apart are more', MARKS, `${MARKS}\n${MARKS}`, { A2: undefined }],
  ['neighbours', 'the sheet is another', PRICES, '이름 | 나이\n민지 | 31\n준호 | 28', { B3: undefined, A6: undefined }],
  [
    'neighbours',
    'the row is gone',
    PRICES,
    '품목 | 단가 | 수량 | 금액\n김밥 | 3000 | 2 | =1\n순대 | 3000 | 2 | =1\n합계 | | | =1',
    { B3: undefined, B4: 'B3' },
  ],
  ['neighbours', 'the last row is sorted to the top', '김밥 | 3000\n라면 |\n순대 | 5000', '순대 | 5000\n라면 |\n김밥 | 3000', { B4: 'B4' }],
  [
    'new lines',
    'others have begun a row and a column there',
    PRICES,
    `${PRICES.replace('금액', '금액 | 메모').replace('=B2*C2', '=B2*C2 | 인기')}\n어묵 | 1000`,
    { A6: 'A7', B6: 'B7', E1: 'F1', E3: 'E3' },
  ],
  ['new lines', 'all is new', '', PRICES, { A1: 'A6' }],
  ['other lines', 'another row stands in its place', PRICES, PRICES.replace('라면   | 4000', '튀김 | 2500'), { A3: undefined, B3: undefined, B4: 'B4' }],
])('%s: a typed text keeps its cell, or gets none, when %s', (_rule, _change, before, now, places) => {
  const [seen, tab] = [tabOf(before), tabOf(now)]
  const found = Object.keys(places).map((ref) => {
    const cell = typedCell(seen, tab, cellOf(ref))
    return [ref, cell && refName(cell)]
  })
  expect(Object.fromEntries(found)).toEqual(places)
})
