// Nodes with several picture ports make one result for each picture. A port with a single picture uses it for all
// results.

/** The number of results if the ports hold `counts` pictures. Null if two ports hold different numbers above one. */
export const broadcast = (counts: readonly number[]): number | null => {
  const many = new Set(counts.filter((count) => count > 1))
  if (many.size > 1) return null
  const [shared = Math.max(0, ...counts)] = many
  return shared
}

/** A port's picture for the result at `index`. A single picture is used for all results. */
export const pictureForResult = <Item>(items: readonly Item[], index: number): Item | undefined =>
  items[items.length === 1 ? 0 : index]
