import { lcs } from '@pelmoria/contract'
import { inTimeSlices } from '../time-slices'
import { type DocBlock, keyOf } from './blocks'

/**
 * The keys by which the blocks of a list are compared. Computing a key parses the block, so a block whose text is in
 * both lists is compared by its text.
 */
const keysOf = async (list: DocBlock[], other: DocBlock[]): Promise<string[]> => {
  const raws = new Set(other.map(({ raw }) => raw))
  const found: string[] = []
  for await (const block of inTimeSlices(list))
    found.push(raws.has(block.raw) ? block.raw : await keyOf(block))
  return found
}

/**
 * Maps indexes of `a` to indexes of `b`: each block to the one with the same content. Blocks between two such pairs are
 * paired in order, if both lists have equally many there.
 */
export const align = async (a: DocBlock[], b: DocBlock[]): Promise<Map<number, number>> => {
  const map = new Map<number, number>()
  let [lastI, lastJ] = [-1, -1]
  for (const [i, j] of [...lcs(await keysOf(a, b), await keysOf(b, a)), [a.length, b.length] as const]) {
    if (i - lastI === j - lastJ) for (let k = 1; lastI + k < i; k++) map.set(lastI + k, lastJ + k)
    if (i < a.length) map.set(i, j)
    ;[lastI, lastJ] = [i, j]
  }
  return map
}
