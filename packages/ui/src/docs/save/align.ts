import type { DocBlock } from './blocks'
import { lcs } from './lcs'

/** A key costs a parse, so a block that the other list holds to the letter goes by its text. */
const names = (list: DocBlock[], other: DocBlock[]): string[] => {
  const raws = new Set(other.map(({ raw }) => raw))
  return list.map((block) => (raws.has(block.raw) ? block.raw : block.key))
}

/** For each block of `a` the block of `b` that says the same, or that stands in its place. By index. */
export const align = (a: DocBlock[], b: DocBlock[]): Map<number, number> => {
  const map = new Map<number, number>()
  let [lastI, lastJ] = [-1, -1]
  for (const [i, j] of [...lcs(names(a, b), names(b, a)), [a.length, b.length] as const]) {
    if (i - lastI === j - lastJ) for (let k = 1; lastI + k < i; k++) map.set(lastI + k, lastJ + k)
    if (i < a.length) map.set(i, j)
    ;[lastI, lastJ] = [i, j]
  }
  return map
}
