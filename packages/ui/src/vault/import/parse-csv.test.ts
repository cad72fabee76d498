import { expect, test } from 'vitest'
import { parseCsv } from './parse-csv'

test.each([
  ['', []],
  ['\uFEFFa,b\r\n\r\nc,\rd', [['a', 'b'], ['c', ''], ['d']]],
  ['"a,\r\n""b""",c"d,"e"f\n', [['a,\r\n"b"', 'c"d', 'ef']]],
  [',', [['', '']]],
  ['a,"b\n', null],
])('%j', (text, records) => {
  expect(parseCsv(text)).toEqual(records)
})
