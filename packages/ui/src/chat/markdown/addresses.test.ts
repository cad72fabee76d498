/*
 * Runs tables of addresses through the filters that decide what rendered Markdown may link to or
 * show. Addresses are tried both as a link and as a picture, because one use can be allowed while
 * the other is refused.
 */
import { expect, test } from 'vitest'
import { keepResultLinks, resultFileOf, safeUrl } from './addresses'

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

// The escapes %2E%2E and %5C are refused after decoding, as ".." and a backslash. %E0 is an
// incomplete UTF-8 sequence, so decodeURIComponent throws and the result is undefined.
test.each([
  ['../image/results/%EB%B9%B5/a.png', 'results/빵/a.png'],
  ['../image/outputs/a.png', 'outputs/a.png'],
  ['../image/inputs/a.png', undefined],
  ['../image/results/a.png?x', undefined],
  ['../image/results/%2E%2E/a.png', undefined],
  ['../image/results/a%5Cb.png', undefined],
  ['../image/results/%E0.png', undefined],
])('the generated picture of %s is %s', (src, file) => {
  expect(resultFileOf(src)).toBe(file)
  // A picture keeps its address as written, still percent-encoded. As a link it falls through to
  // safeUrl, which rejects relative addresses.
  expect([keepResultLinks(src, 'src'), keepResultLinks(src, 'href')]).toEqual([file ? src : '', ''])
})
