import { expect, test } from 'vitest'
import { charWidths } from './char-widths'

test.for<[string, number]>([
  ['가a1é', 5],
  ['\u1112\u1161\u11ab', 2], // a syllable in three parts
  ['🎉✅', 4],
  ['🇰🇷', 2],
  ['e\u0301', 1],
])('%s takes %i cells', ([text, cells]) => {
  let [before, sum] = [0, 0]
  for (const character of text) {
    const properties = charWidths.charProperties(character.codePointAt(0) ?? 0, before)
    if ((properties & 1) === 0) sum += properties >> 1
    before = properties
  }
  expect(sum).toBe(cells)
})
