/*
 * Tests the export to CSV and to a workbook: values, tab names, translated formulas and the
 * worksheet's XML. Most tests build a sheet with `sheetOf` and compare exact output, so a change
 * of attribute order or spacing fails them too.
 */
import { expect, test } from 'vitest'
import { sheetOf } from '../../../testing/sheet-files'
import { tabToCsv } from './csv'
import { sheetNames } from './sheet-names'
import { workbookFormula } from './workbook-formula'
import { sheetToXlsx } from './xlsx'
import { crc32 } from './zip-store'

test('the CSV starts at A1, and no text in it can run as a formula', () => {
  // Nothing is in A1, yet row 1 must appear as `,,,` so that positions are kept. C3 computes to
  // the text `=1`, which needs the apostrophe just like the typed `+82 10`; the number in B2 needs
  // none.
  const cells = {
    A2: 46380,
    ...{ B2: '=-1234.5', C2: true, D2: '=D2', A3: 'a,"b"', B3: '+82 10', C3: '="=1"', D3: '두\n줄' },
  }
  const sheet = sheetOf({ cells, format: { A2: { num: 'date' }, B2: { num: 'krw' } } }, {})
  expect(tabToCsv(sheet, '시트1')).toBe(
    `,,,\r\n2026-12-24,-1234.5,true,#CYCLE!\r\n"a,""b""","'+82 10","'=1","두\n줄"`,
  )
  // A name that no tab has gives an empty string, not an exception.
  expect([tabToCsv(sheet, '시트2'), tabToCsv(sheet, '없음')]).toEqual(['', ''])
})

// B1 is written with its full digits, 0.30000000000000004, whereas joining it to a text in C1
// rounds it to 0.3.
test('a number in the CSV has all the digits that it takes to read it back, and in a formula those that were meant', () => {
  const sheet = sheetOf({ cells: { A1: '=1/3', B1: '=0.1+0.2', C1: '=B1&""', D1: 1e21 } })
  expect(tabToCsv(sheet, '시트1')).toBe('0.3333333333333333,0.30000000000000004,0.3,1e+21')
})

test('the CRC-32 has the published check value', () => {
  expect(crc32(new TextEncoder().encode('123456789'))).toBe(0xcbf43926)
})

test('tab names become names that a workbook allows', () => {
  // Names are cut to the 31 characters that Excel allows. With 30 x's, `'y` is cut to a final
  // apostrophe, which is dropped. `yz` and `yy` both become the x's and one `y`, so the second
  // gives up more characters: 27 x's and ` (2)` make 31 again.
  const long = 'x'.repeat(30)
  expect(sheetNames(['a', 'A', ':', "'24", "x' '", `${long}'y`, `${long}yz`, `${long}yy`])).toEqual([
    ...['a', 'A (2)', 'Sheet3', '24', 'x'],
    ...[long, `${long}y`, `${long.slice(3)} (2)`],
  ])
})

// Excel evaluates `2^3^2` from left to right, hence the added brackets. Separators change only
// outside texts and quoted tab names, and `q1` is quoted because it looks like a cell. `ROUND` and
// `IFERROR` get their missing last argument. Undefined means that no workbook formula results.
test.each([
  ['sum( 1;";" ;\'a;b\'!A1 )', 'sum( 1,";" ,\'a;b\'!A1 )'],
  ['concat(A1)&CONCATENATE("CONCAT(")', '_xlfn.CONCAT(A1)&CONCATENATE("CONCAT(")'],
  ["'2024/25'!$a1+Q1!A1:B2", "'2024 25'!$a1+'q1'!A1:B2"],
  ['2^3^2*4^5', '2^(3^2)*4^5'],
  ['2^-3%^SUM(4^5^6,7^8)^9-1', '2^(-3%^(SUM(4^(5^6),7^8)^9))-1'],
  ['(2^3)^2', '(2^3)^2'],
  [
    'iferror(round(2^3^2)/(A1), 1)+IFERROR(ROUNDUP(A1,1))',
    'iferror(round(2^(3^2),0)/(A1), 1)+IFERROR(ROUNDUP(A1,1),"")',
  ],
  ['SUM(1,)', undefined],
  ['A0+q1!B01', '#REF!+#REF!'],
])('=%s in a workbook', (formula, written) => {
  // The map leads from a tab's name to its name in the workbook. `Q1` finds the key `q1`, so upper
  // and lower case don't matter.
  expect(workbookFormula(formula, new Map(Object.entries({ '2024/25': '2024 25', q1: 'q1' })))).toBe(written)
})

test('a worksheet holds each kind of cell, in order', () => {
  // The cells are listed out of order on purpose, as the XML must be sorted. The empty D1 and A3
  // must leave no cell, and the unfinished formula in C2 must become plain text.
  const cells = {
    A2: '=A2',
    B1: '1,234',
    A1: '<가\u0001>',
    C1: true,
    D1: '',
    B2: '=Z9',
    C2: '=1+',
    D2: '=C2+1',
    A3: null,
    B3: '1101',
    C3: '1102',
    D3: '=C3*2',
  }
  // B3 and C3 share the text format, but only C3 is read by a formula. It is therefore expected as
  // the number 1102, so that D3 gives 2204, while B3 stays text.
  const format = { B1: { bold: true, num: 'krw' }, 'B3:C3': { num: 'text' } }
  const sheet = sheetOf({ cells, format, widths: { B: 96 } })
  // Searching the decoded bytes works only because the archive stores its files uncompressed.
  const archive = new TextDecoder().decode(sheetToXlsx(sheet))
  expect(archive).toContain(
    '<sheetFormatPr defaultColWidth="13.71" defaultRowHeight="15"/>' +
      '<cols><col min="2" max="2" width="13.71" customWidth="1"/></cols><sheetData><row r="1">' +
      '<c r="A1" t="inlineStr"><is><t xml:space="preserve">&lt;가&gt;</t></is></c>' +
      '<c r="B1" s="1"><v>1234</v></c><c r="C1" t="b"><v>1</v></c></row><row r="2">' +
      '<c r="A2" t="e"><f>A2</f><v>#REF!</v></c><c r="B2" t="str"><f>Z9</f><v></v></c>' +
      '<c r="C2" t="inlineStr"><is><t xml:space="preserve">=1+</t></is></c>' +
      '<c r="D2" t="e"><f>C2+1</f><v>#VALUE!</v></c></row><row r="3">' +
      '<c r="B3" s="2" t="inlineStr"><is><t xml:space="preserve">1101</t></is></c>' +
      '<c r="C3" s="2"><v>1102</v></c><c r="D3"><f>C3*2</f><v>2204</v></c></row></sheetData>',
  )
  // Three formats are expected: the default and the two that the cells above use as `s="1"` and
  // `s="2"`.
  expect(archive).toMatch(
    /<cellXfs count="3">.+numFmtId="164" fontId="1".+applyNumberFormat="1" applyFont="1"/,
  )
})

test('a workbook also has the rows below the grid, and computes with them', () => {
  // B1's range reaches rows 2001 and 2002, and B2 depends on B1. Both are expected with a formula
  // but no stored value, unlike D3 in the test above.
  const cells = { A1: 1, A2001: '2,000', A2002: '끝', B1: '=SUM(A1:A9000)', B2: '=B1*2' }
  const archive = new TextDecoder().decode(sheetToXlsx(sheetOf({ cells })))
  expect(archive).toContain(
    '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><f>SUM(A1:A9000)</f></c></row>' +
      '<row r="2"><c r="B2"><f>B1*2</f></c></row><row r="2001"><c r="A2001"><v>2000</v></c></row>' +
      '<row r="2002"><c r="A2002" t="inlineStr">',
  )
})
