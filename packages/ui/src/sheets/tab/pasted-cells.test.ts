import { expect, test } from 'vitest'
import { cellOf } from '../../../testing/sheet-files'
import { pastedCells } from './pasted-cells'

test('a copied table fills the cells, with numbers where it shows money and shares', () => {
  const copied = '품목\t"두\n줄 ""인용"""\t\r\n₩1,200\t-12.5%\t$-3.5\r\n007\t\t"\r\n'
  expect(pastedCells(copied, cellOf('B3'))).toEqual([
    ['B3', '품목'],
    ['C3', '두\n줄 "인용"'],
    ['D3', null],
    ['B4', 1200],
    ['C4', -0.125],
    ['D4', -3.5],
    ['B5', '007'],
    ['C5', null],
    ['D5', '"'],
  ])
  expect(pastedCells('₩4,500\r\n', cellOf('A1'))).toEqual([['A1', 4500]])
  expect(pastedCells('', cellOf('A1'))).toEqual([])
})
