import { expect, test } from 'vitest'
import { cellOf, sheetOf } from '../../../testing/sheet-files'
import { display } from '../file/cell-format'
import { computeSheet } from '../file/compute-sheet'
import { formatAt } from '../file/format-at'
import { refName } from '../formula/refs'
import { copiedTable, copiedText } from './copied-text'
import { cornersIn, formatsPasted, pastedCells } from './pasted-cells'

const [blank] = sheetOf({}).tabs

test('a copied table fills the cells, with numbers where it shows money and shares', () => {
  const copied = '품목\t"두\n줄 ""인용"""\t\r\n₩1,200\t-12.5%\t$-3.5\r\n007\t\t"\r\n'
  expect(pastedCells(copied, blank, cellOf('B3'))).toEqual([
    ['B3', '품목'],
    ['C3', '두\n줄 "인용"'],
    ['D3', null],
    ['B4', 1200, 'krw'],
    ['C4', -0.125, 'percent'],
    ['D4', -3.5, 'usd'],
    ['B5', '007'],
    ['C5', null],
    ['D5', '"'],
  ])
  const rates = pastedCells('+0.5%\t−0.25%\t+1,200\t+821012345678', blank, cellOf('A1'))
  expect(rates.map(([, value]) => value)).toEqual([0.005, -0.0025, 1200, '+821012345678'])
  const profits = pastedCells('(1,200)\t(312)\t(1)\t(2026)\t(031)', blank, cellOf('A1'))
  expect(profits.map(([, value]) => value)).toEqual([-1200, -312, '(1)', '(2026)', '(031)'])
  for (const price of ['₩4,500\r\n', '4,500원'])
    expect(pastedCells(price, blank, cellOf('A1'))).toEqual([['A1', 4500, 'krw']])
  const [shares] = sheetOf({ format: { 'A1:C1': { num: 'percent' } } }).tabs
  const values = (isExact: boolean) =>
    pastedCells('15\t0.2\t1.5%', shares, cellOf('A1'), isExact).map(([, value]) => value)
  expect([values(false), values(true)]).toEqual([
    [0.15, 0.2, 0.015],
    [15, 0.2, 0.015],
  ])
  expect(pastedCells('', blank, cellOf('A1'))).toEqual([])
  expect(pastedCells('\r\n', blank, cellOf('A1'))).toEqual([['A1', null]])
})

test('copied cells keep their exact numbers, and cut ones their formulas', () => {
  const cells = { A1: 0.12345, B1: '=A1*2', C1: '=A1/10000000000', D1: 46380 }
  const sheet = sheetOf({ cells, format: { A1: { num: 'percent' }, D1: { num: 'date' } } })
  const [tab] = sheet.tabs
  const valueAt = computeSheet(sheet).get(tab.name) ?? (() => null)
  const pasted = (form: 'exact' | 'moved') =>
    pastedCells(copiedText(tab, valueAt, { left: 0, top: 0, right: 3, bottom: 0 }, form), tab, cellOf('A1'))
  expect(pasted('moved')).toEqual(Object.entries(cells))
  expect(pasted('exact')).toEqual([
    ['A1', 0.12345],
    ['B1', 0.2469],
    ['C1', expect.closeTo(1.2345e-11, 18)],
    ['D1', 46380],
  ])
})

test('copied cells come to other programs as they show, as a table and as lines', () => {
  const sheet = sheetOf({
    cells: { A1: '24" <b>\n상자', B1: 1200, A2: '24"' },
    format: { B1: { num: 'krw' } },
  })
  const [tab] = sheet.tabs
  const valueAt = computeSheet(sheet).get(tab.name) ?? (() => null)
  const area = { left: 0, top: 0, right: 1, bottom: 1 }
  const asText = `style="mso-number-format:'\\@'"`
  expect(copiedTable(tab, valueAt, area)).toBe(
    `<table><tr><td ${asText}>24" &lt;b&gt;<br style="mso-data-placement:same-cell">상자</td>` +
      `<td>₩1,200</td></tr><tr><td ${asText}>24"</td><td></td></tr></table>`,
  )
  expect(copiedText(tab, valueAt, area)).toBe('"24"" <b>\n상자"\t₩1,200\n24"\t')
})

test('pasted cells bring their number formats along, where there are none', () => {
  const format = { A1: { bold: true }, C1: { num: 'number' } }
  const [tab] = sheetOf({ format }).tabs
  const pasted = pastedCells('10%\t$5\t3%\n5%\t7\t1\n2\t$1\t2', tab, cellOf('A1'))
  expect(formatsPasted(tab, pasted)?.to).toEqual({
    ...format,
    'A1:A2': { num: 'percent' },
    'B1:B1': { num: 'usd' },
    'B3:B3': { num: 'usd' },
  })
  const source = {
    tab: sheetOf({ format: { 'B2:B3': { num: 'date' } } }).tabs[0],
    area: { left: 1, top: 1, right: 1, bottom: 3 },
  }
  expect(pastedCells('2026-12-24\n\n₩500\n', blank, cellOf('D9'), true, source)).toEqual([
    ['D9', 46380, 'date'],
    ['D10', null, 'date'],
    ['D11', 500, 'krw'], // an agent has written it as a text
  ])
})

test('cut cells keep their number formats where there are others', () => {
  const format = {
    'B1:B1': { num: 'krw' },
    'C1:C1': { num: 'percent', bold: true },
    'A1:C1': { fill: 'gray' },
  }
  const [tab] = sheetOf({ format }).tabs
  const source = { tab, area: { left: 0, top: 0, right: 2, bottom: 0 }, isCut: true }
  const moved = pastedCells('3\t500\t', tab, cellOf('B1'), true, source)
  const [after] = sheetOf({ format: formatsPasted(tab, moved)?.to }).tabs
  const shown = moved.map(([ref, value]) => display(value, formatAt(after, cellOf(ref))))
  expect(shown).toEqual(['3', '₩500', ''])
  expect(formatAt(after, cellOf('C1'))).toEqual({ num: 'krw', bold: true, fill: 'gray' })
})

test('marked cells stay marked when they are cut and pasted', () => {
  const [red, green] = [{ fill: 'red' }, { fill: 'green' }]
  const others = { 'A1:B9': { align: 'left' }, 'B2:B9': { num: 'krw' } }
  const format = { ...others, 'A2:B2': { ...red, num: 'usd' }, 'A3:B3': green, 'A4:B4': { bold: true } }
  const cut = { left: 0, top: 1, right: 1, bottom: 2 }
  const move = { cut, right: 0, down: 1 }
  expect(formatsPasted(sheetOf({ format }).tabs[0], [], move)?.to).toEqual({
    ...others,
    'A2:B2': { num: 'usd' },
    'A3:B3': red,
    'A4:B4': green,
  })
  expect(formatsPasted(sheetOf({ format: others }).tabs[0], [], move)).toBeUndefined()
})

test('a copied row fills each selected row', () => {
  const row = pastedCells('1\t2', blank, cellOf('B2'))
  const cornersOf = (right: number, bottom: number) =>
    cornersIn({ left: 1, top: 1, right, bottom }, row).map(refName)
  expect(cornersOf(1, 3)).toEqual(['B2', 'B3', 'B4'])
  expect(cornersOf(4, 2)).toEqual(['B2', 'D2', 'B3', 'D3'])
  expect(cornersOf(3, 1)).toEqual(['B2'])
})
