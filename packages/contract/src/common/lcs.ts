type Pair = [i: number, j: number]

/** An entry of a list: a number shared by equal texts, and its index. */
type Item = { id: number; at: number }

/** The largest table: 32 MB, filled in about 0.1 s. */
const MAX_TABLE_CELLS = 16_000_000

/**
 * The index pairs of a longest common subsequence. When thousands of entries have moved, the lists are compared in
 * parts, and the result may be shorter than the longest.
 */
export const lcs = (a: readonly string[], b: readonly string[]): Pair[] => {
  const ids = new Map<string, number>()
  const item = (text: string, at: number): Item => {
    const id = ids.get(text) ?? ids.size
    ids.set(text, id)
    return { id, at }
  }
  return match(a.map(item), b.map(item))
}

const keepShared = (list: Item[], other: Item[]): Item[] => {
  const ids = new Set(other.map(({ id }) => id))
  return list.filter(({ id }) => ids.has(id))
}

const pairByPosition = (a: Item[], b: Item[]): Pair[] => a.map(({ at }, k) => [at, (b[k] as Item).at])

/** Pairs the equal entries at both ends directly, so that only what lies between them needs to be compared. */
const match = (a: Item[], b: Item[]): Pair[] => {
  const shorter = Math.min(a.length, b.length)
  if (shorter === 0) return []
  let head = 0
  while (head < shorter && a[head]?.id === b[head]?.id) head++
  let tail = 0
  while (head + tail < shorter && a.at(-1 - tail)?.id === b.at(-1 - tail)?.id) tail++
  return [
    ...pairByPosition(a.slice(0, head), b),
    ...matchMiddle(a.slice(head, a.length - tail), b.slice(head, b.length - tail)),
    ...pairByPosition(a.slice(a.length - tail), b.slice(b.length - tail)),
  ]
}

/** Removes entries that only one list has. The ends of the rest may then be equal, so `match` compares them again. */
const matchMiddle = (allA: Item[], allB: Item[]): Pair[] => {
  const [a, b] = [keepShared(allA, allB), keepShared(allB, allA)]
  if (a.length < allA.length || b.length < allB.length) return match(a, b)
  return a.length * b.length <= MAX_TABLE_CELLS ? matchByTable(a, b) : matchInParts(a, b)
}

const matchInParts = (a: Item[], b: Item[]): Pair[] => {
  // Split both lists: `a` at its middle entry, `b` where the same entry occurs nearest to its middle.
  const i = a.length >> 1
  const distanceToMiddle = (k: number) =>
    b[k]?.id === a[i]?.id ? Math.abs(k - b.length / 2) : Number.POSITIVE_INFINITY
  const j = b.reduce((best, _, k) => (distanceToMiddle(k) < distanceToMiddle(best) ? k : best), 0)
  return [...match(a.slice(0, i), b.slice(0, j)), ...match(a.slice(i), b.slice(j))]
}

const matchByTable = (a: Item[], b: Item[]): Pair[] => {
  const width = b.length + 1
  const table = new Uint16Array((a.length + 1) * width)
  const lengthFrom = (i: number, j: number) => table[i * width + j] ?? 0
  const same = (i: number, j: number) => a[i]?.id === b[j]?.id
  for (let i = a.length - 1; i >= 0; i--) {
    for (let j = b.length - 1; j >= 0; j--) {
      table[i * width + j] = same(i, j)
        ? lengthFrom(i + 1, j + 1) + 1
        : Math.max(lengthFrom(i + 1, j), lengthFrom(i, j + 1))
    }
  }
  const pairs: Pair[] = []
  for (let i = 0, j = 0; i < a.length && j < b.length; ) {
    if (same(i, j)) pairs.push([(a[i++] as Item).at, (b[j++] as Item).at])
    else if (lengthFrom(i + 1, j) >= lengthFrom(i, j + 1)) i++
    else j++
  }
  return pairs
}
