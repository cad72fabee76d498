import { expect, test } from 'vitest'
import { safeUrl } from './addresses'

const PICTURE = 'data:image/png;base64,iVBORw0KGgo='

test.each<[address: string, asLink: boolean, asPicture: boolean]>([
  ['https://example.com/a?b#c', true, true],
  ['HTTP://example.com', true, true],
  ['https:///example.com', false, false],
  ['https:\\\\example.com', false, false],
  ['//example.com', false, false],
  ['docs/plan.md', false, false],
  ['file:///etc/passwd', false, false],
  ['javascript:alert(1)', false, false],
  ['mailto:a@example.com', true, false],
  ['#user-content-fn-1', true, false],
  [PICTURE, false, true],
  [PICTURE.replace('png', 'webp'), false, true],
  [PICTURE.replace('png', 'gif'), false, false],
  [PICTURE.replace('png', 'jpg'), false, false],
  [PICTURE.replace('png', 'svg+xml'), false, false],
  [PICTURE.replace('KG', 'K G'), false, false],
  [`${PICTURE}\n`, false, false],
])('%j may be a link: %s, a picture: %s', (address, asLink, asPicture) => {
  expect(safeUrl(address, 'href')).toBe(asLink ? address : '')
  expect(safeUrl(address, 'src')).toBe(asPicture ? address : '')
})
