// Our own rules. Ordinary formulas are compared with LibreOffice, in the desktop's sheet-workbook.test.ts.
import { expect, test } from 'vitest'
import { sheetOf, valuesOf } from '../../../testing/sheet-files'
import { canBeCopiedWith, formulaAfterCut, formulaForCopy } from './formula-at'
import { refName } from './refs'

/**
 * D1, A4 and C6 are left out on purpose of the expected results: they are the blanks. C1:C6
 * therefore holds five values and one blank, which is why COUNTA(C1:C6) is 5.
 */
const cells = {
  ...{ A1: 1, A2: 3, A3: 5, B1: 'abc', B2: 'ABC', B3: '😀한국어' },
  ...{ C1: '012', C2: 'a\nb', C3: '=1/0', C4: 10, C5: 'a*' },
  ...{ F1: 46023, F2: 46082, F3: '2026-03-01', F4: 46113, F5: '말', G1: 0.05, G2: '10%', G3: 0.125 },
  ...{ H1: '₩33,000', H2: 900, H3: 2000 },
  ...{ E4: '=0.1+0.2', E5: 0.3, E6: 1.0000000000000049 },
}
/**
 * The formula goes into Z9, away from the cells that the formulas read, so that it does not become
 * part of its own input. The second tab's name has a space and an apostrophe, which a reference
 * must write as 'Q1 ''24'.
 */
const resultOf = (formula: string) =>
  valuesOf(
    sheetOf({ cells: { ...cells, Z9: `=${formula}` } }, { name: "Q1 '24", cells: { A1: 77 } }),
    'Z9',
  )[0]

test.each(
  Object.entries({
    '#ERROR!': [
      'A:A',
      'SUM(1,)',
      'A1 B1',
      'SUM((A1:A2,B1:B2))',
      '2024!A1',
      '"a""',
      '(1',
      '1)',
      '1+',
      '합계',
      'x!',
      'A1:',
    ],
    '#NAME?': ['foo', 'LOG10(1)', 'constructor(1)', '__proto__()', 'A1234567'],
    '#REF!': ['A0', 'A01:B2', 'Nope!A1', 'SUM(D1:D100001)', 'VLOOKUP(1,A1:B3,2.5)', 'VLOOKUP(1,A0:B3,2)'],
    '#VALUE!': ['SUM(B1)', '" "+1', 'VLOOKUP(1,A1,1)', 'VLOOKUP(1,A1:B3)', 'MID(B1,0,1)', 'MID(B1)'],
    '#DIV/0!': ['0/0', 'AVERAGE(B1:B2)', 'SUM(C1:C4)', 'B1+C3', 'CONCAT(C1:C4)', 'IF(TRUE,1/0,1)'],
    '#NUM!': ['1E308*10', '0^-1', '(-8)^0.5'],
    '#N/A': ['VLOOKUP(4,A1:B3,2,FALSE)', 'VLOOKUP("b",B1:B2,1)'],
  }),
)('%s', (code, formulas) => {
  // The formula is also the message of the assertion, because one test covers all formulas of an
  // error code and the code alone would not tell which one failed.
  for (const formula of formulas) expect(resultOf(formula), formula).toBe(code)
})

// Some results are several checks joined by "&". '200.3' is 2, 0 and 0.3: both E4 and E5 count as
// 0.3, neither is greater, and VLOOKUP finds 0.3. Others fix the precedence: 2^3^2 is 2^9 = 512,
// and -2^2 is 4 because the sign comes before the power. ROUNDUP(30000000*1.1) must not turn the
// tiny excess of the floating-point product into 33000001.
test.each<[string, unknown]>([
  ['2^3^2', 512],
  ['-2^2', 4],
  ['2^-1', 0.5],
  ['2^200%', 4],
  ['50%%', 0.005],
  ['0^0', 1],
  ['1.+.5+1.5E-1', 1.65],
  ['ZZZ1', null],
  ['A2:B3', 3],
  ["'q1 ''24'!$a$1", 77],
  ['"a""b"&1e21&true&D1', 'a"b1e+21TRUE'],
  ['" 1,234 "+TRUE', 1235],
  ['B1=B2', true],
  ['"1"=1', true],
  ['TRUE=1', false],
  ['C1<9', true],
  ['AND(D1="",D1=0)', true],
  ['1E308*10>5', true],
  ['sum(1;2)', 3],
  ['SUM(D1:D100000)', 0],
  ['AVERAGE(4,D1)', 2],
  ['COUNTA(C1:C6)', 5],
  ['COUNTIF(C1:C6,">=10")', 2],
  ['COUNTIF(C1:C6,"<>10")', 4],
  ['COUNTIF(C1:C6,D1)', 1],
  ['COUNTIF(C1:C6,C2)', 1],
  ['COUNTIF(B1:C5,"a*")', 1],
  ['COUNTIF(C1:C6,C3)', 0],
  ['COUNTIF(F1:F5,">=2026-03-01")&COUNTIF(F1:F5,"2026/3/1")', '32'],
  ['COUNTIF(G1:G3,">=10%")&COUNTIF(H1:H3,">1,000")', '22'],
  ['F3+1&" "&100*G2&" "&H1*2', '46083 10 66000'],
  ['"33,000원"*2', '#VALUE!'],
  ['SUMIF(A1:A3,">0",C3:C4)', 10],
  ['IF(0,1)', false],
  ['IF("abc",1,1/0)', 1],
  ['IFERROR(1/0)', ''],
  ['AND()&OR()&NOT()', 'TRUEFALSETRUE'],
  ['AND(A1:A4)', false],
  ['ROUND(2.675,2)', 2.68],
  ['ROUND(-2.5)', -3],
  ['ROUND(5,-400)&"원"', '0원'],
  ['ROUND(5.5,400)', 5.5],
  ['ROUNDUP(250001,-5)', 300_000],
  ['ROUNDUP(30000000*1.1)', 33_000_000],
  ['15000000*1.1&"원"', '16500000원'],
  ['AND(0.1+0.2=0.3,0.1+0.2<=0.3,1.1-1-0.1=0)', true],
  ['1000000000000001=1000000000000002', false],
  ['COUNTIF(E4:E5,0.3)&COUNTIF(E4:E5,">0.3")&VLOOKUP(0.3,E4:E5,1,FALSE)', '200.3'],
  ['COUNTIF(E6,E6)', 1],
  ['LEN(B3)', 4],
  ['LEFT(B3)&RIGHT(B3,0.5)&MID(B3,1.9,1.9)', '😀😀한'],
  ['TRIM(" "&C2)', 'a b'],
  ['VLOOKUP(4,A1:B3,2,1/0)', 'ABC'],
  ['VLOOKUP("ABC",C2:B1,2,FALSE)', '012'],
  ['VLOOKUP(D1,A1:B999999,2,FALSE)', null],
])('=%s', (formula, expected) => expect(resultOf(formula)).toBe(expected))

// Only relative parts shift: $A$1 stays, and so do texts, function names such as LOG10 and quoted
// tab names that look like references. A column pushed left of A becomes A0, which evaluates to
// #REF!. A formula that cannot be parsed comes back unchanged.
test.each([
  ['ROUND(C4*(1-d4),0)&"C4"', 1, 5, 'ROUND(D9*(1-E9),0)&"C4"'],
  ['SUM($C4:C$9)+$A$1', 1, 2, 'SUM($C6:D$9)+$A$1'],
  ["'Q1!A1'!Z9/LOG10(2)", 1, -8, "'Q1!A1'!AA1/LOG10(2)"],
  ['B2+A1', -1, 0, 'A2+A0'],
  ['1+', 1, 1, '1+'],
])('=%s, copied %s to the right and %s down, is =%s', (formula, right, down, moved) => {
  expect(formulaForCopy(formula, right, down)).toBe(moved)
})

// The fourth entry is the result for a formula that was moved along with the cells, the fifth for
// one that stayed where it was. Without a fifth, both must be equal. In the first row A3:$B$5 lies
// wholly in the cut area and follows it despite the $ signs, while B5:B6 is only partly in it and
// stays.
test.each([
  ['SUM(A3:$B$5)*C3+SUM(B5:B6)+Q1!A3', 1, 4, 'SUM(B7:$C$9)*C3+SUM(B5:B6)+Q1!A3'],
  ['SUM(B$4:A1)', 0, 1, 'SUM(B$5:A1)'], // a row was put in
  ['SUM(B1:B4)+SUM(A1:C4)', 0, -1, 'SUM(B1:B3)+SUM(A1:C4)'], // a gap was closed
  ['B2+A3', 0, -1, 'B1+A2', 'B2+A2'], // in a running balance, too
  ['SUM(B1:B5)', 0, 3, 'SUM(B1:B8)'],
  ['SUM(B1:B5)', 0, 4, 'SUM(B1:B9)', 'SUM(B1:B5)'], // taken out of the list
  ['SUM(B1:B5)', 0, -1, 'SUM(B1:B4)', 'SUM(B1:B5)'], // there is room at the end
  ['SUM(b1:b2)+B2', 0, 2, 'SUM(b1:b4)+B2', 'SUM(b1:b2)+B2'], // a total made room for more above it
  ['SUM(B1:B2)', 0, -1, 'SUM(B1:B1)', 'SUM(B1:B2)'], // and went back to its list
])(
  '=%s, after A3:B5 was cut and pasted %s to the right and %s down, is =%s',
  (formula, right, down, cut, other = cut) => {
    // Lines are counted from 0 and both ends are included, so top 2 and bottom 4 are rows 3 to 5.
    const move = { cut: { left: 0, top: 2, right: 1, bottom: 4 }, right, down, hasRoom: true }
    expect([true, false].map((isMoved) => formulaAfterCut(formula, move, isMoved))).toEqual([cut, other])
  },
)

test('formulas name the tab of the cells that they count with, after some were cut and pasted into another', () => {
  const cut = { left: 0, top: 0, right: 0, bottom: 1 }
  const move = { cut, right: 1, down: 1, tabs: { from: 'S', to: "'24" } }
  // The formula now stands in the new tab next to the pasted cells, so these need no tab name.
  // $C$1 stayed behind and needs one, or it would mean a cell of the new tab.
  expect(formulaAfterCut('SUM(A1:A2)*$C$1', move, true)).toBe("SUM(B2:B3)*'S'!$C$1")
  // Here the formula stays and its cells have left, so the reverse holds: the moved range gets the
  // name of the new tab, with its apostrophe doubled. A1:A9 is only partly cut and keeps its
  // place.
  expect(formulaAfterCut('SUM(A1:A2)*C1+SUM(A1:A9)', move, false)).toBe("SUM('''24'!B2:B3)*C1+SUM(A1:A9)")
  // The tab name is matched without regard to case, as 's' stands for S. With the last argument
  // true, the bare A1 does not follow the cut, but S!$A$1 does.
  expect(formulaAfterCut('S!$A$1+A1', move, false, 's', true)).toBe("'''24'!$B$2+A1")
  expect(formulaAfterCut('S!$A$1+A1', { cut, right: 1, down: 1 }, false, 's')).toBe('S!$B$2+B2')
})

test('a formula can be copied to another tab with its cells', () => {
  const copied = { left: 0, top: 0, right: 1, bottom: 2 }
  const formulas = ['SUM(A1:B3)*1.1', 'A1*Q1!C9', 'A1*$C$1']
  // A formula is kept if its references still have a meaning after the copy. $C$1 lies outside the
  // copied A1:B3 and rules out the third formula in both cases; Q1!C9 is acceptable only within
  // the same file.
  const kept = (isSameFile: boolean) =>
    formulas.filter((formula) => canBeCopiedWith(formula, copied, isSameFile))
  expect([kept(true), kept(false)]).toEqual([formulas.slice(0, 2), formulas.slice(0, 1)])
})

// Deep nesting must give a value or an error and not overflow the call stack. The 9001 signs are
// an odd number, hence -7.
test.each<[string, string, unknown]>([
  ['brackets', `${'('.repeat(4999)}7${')'.repeat(4999)}`, 7],
  ['brackets that stay open', `${'('.repeat(5000)}7`, '#ERROR!'],
  ['signs', `${'-'.repeat(9001)}7`, -7],
  ['sums', `0${'+1'.repeat(4999)}`, 4999],
  ['powers', `2${'^1'.repeat(4999)}`, 2],
  ['calls', `${'ABS('.repeat(1999)}-7${')'.repeat(1999)}`, 7],
])('thousands of %s', (_, formula, expected) => expect(resultOf(formula)).toBe(expected))

/** The first value of a chain of cells, each with a formula that refers to the next. */
const chain = (length: number, formula: (next: string) => string, last: unknown) => {
  // A column takes 2000 links, then the chain goes on at the top of the next: link 1999 is A2000
  // and link 2000 is B1. Thus 10,000 links fill columns A to E.
  const nameOf = (n: number) => refName({ col: Math.floor(n / 2000), row: n % 2000 })
  const links = Array.from({ length }, (_, n) => [nameOf(n), n + 1 < length ? formula(nameOf(n + 1)) : last])
  return valuesOf(sheetOf({ cells: Object.fromEntries(links) }), 'A1')[0]
}

test('a chain of 10,000 cells is computed, and a circle of as many is an error', () => {
  // The last cell is 1 and each of the 9,999 before it adds 1. The one-cell ranges send the chain
  // through range reading, whereas the circle below uses plain references.
  expect(chain(10_000, (next) => `=SUM(${next}:${next})+1`, 1)).toBe(10_000)
  expect(chain(10_000, (next) => `=${next}+1`, '=A1')).toBe('#CYCLE!')
})

test('a text that doubles in every cell ends as an error', () => {
  // Without a limit on the length, A1 would need 2^59 characters.
  expect(chain(60, (next) => `=${next}&${next}`, 'x')).toBe('#VALUE!')
})

test('a caught circle gives values by the order of the file', () => {
  const [A1, B1] = ['=IFERROR(B1,0)', '=A1+1']
  // Starting at A1, B1 meets the unfinished A1 and becomes the error, which A1 then catches as 0.
  // Starting at B1, it is A1 that meets the circle; it catches it as 0, and B1 becomes 0+1.
  expect(valuesOf(sheetOf({ cells: { A1, B1 } }), 'A1', 'B1')).toEqual([0, '#CYCLE!'])
  expect(valuesOf(sheetOf({ cells: { B1, A1 } }), 'A1', 'B1')).toEqual([0, 1])
})
