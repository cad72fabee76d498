import type { ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { Button } from './button'
import { labelKey } from './label-key'

test.each<[loading: ReactNode, busy: boolean]>([
  ['저장하는 중', true],
  ['', true],
  [0, true],
  [false, false],
  [null, false],
  [undefined, false],
])('a button whose loading label is %j is busy: %s', (loading, busy) => {
  const html = renderToStaticMarkup(<Button loading={loading}>저장</Button>)
  expect(html.includes('disabled=""')).toBe(busy)
  expect(html.includes('aria-busy="true"')).toBe(busy)
  expect(html.includes('저장</span>')).toBe(!busy)
})

test.each<[content: ReactNode, key: string]>([
  ['저장', '저장'],
  [['승인 ', 3, false], '승인 3'],
  [[<i key="icon" />, '닫기'], '·닫기'],
  [true, ''],
  [null, ''],
])('the label %j reads as %j', (content, key) => {
  expect(labelKey(content)).toBe(key)
})
