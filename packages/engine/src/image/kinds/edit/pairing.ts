// Nodes with several picture ports make one result for each picture. A port with a single picture uses it for all
// results.

/** The number of results for these numbers of pictures on the ports. Null when they do not match. */
export const broadcast = (counts: readonly number[]): number | null => {
  const many = new Set(counts.filter((count) => count > 1))
  if (many.size > 1) return null
  const [shared = Math.max(0, ...counts)] = many
  return shared
}

/** A port's picture for the result at `index`. */
export const pick = <Item>(items: readonly Item[], index: number): Item | undefined =>
  items[items.length === 1 ? 0 : index]
