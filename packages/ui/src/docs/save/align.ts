import { lcs } from '@pelmoria/contract'
import { inTimeSlices } from '../time-slices'
import type { DocBlock } from './blocks'

/** A key costs a parse, so a block that the other list holds to the letter goes by its text. */
const names = async (list: DocBlock[], other: DocBlock[]): Promise<string[]> => {
  const raws = new Set(other.map(({ raw }) => raw))
  const found: string[] = []
  for await (const block of inTimeSlices(list)) found.push(raws.has(block.raw) ? block.raw : block.key)
  return found
}

/** For each block of `a` the block of `b` that says the same, or that stands in its place. By index. */
export const align = async (a: DocBlock[], b: DocBlock[]): Promise<Map<number, number>> => {
  const map = new Map<number, number>()
  let [lastI, lastJ] = [-1, -1]
  for (const [i, j] of [...lcs(await names(a, b), await names(b, a)), [a.length, b.length] as const]) {
    if (i - lastI === j - lastJ) for (let k = 1; lastI + k < i; k++) map.set(lastI + k, lastJ + k)
    if (i < a.length) map.set(i, j)
    ;[lastI, lastJ] = [i, j]
  }
  return map
}
