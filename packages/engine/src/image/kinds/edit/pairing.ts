// A kind with several picture ports makes one result for each picture, and repeats a port that has only one.

/** How many results to make from so many pictures on each port; null when they do not fit together. */
export const broadcast = (counts: readonly number[]): number | null => {
  const many = new Set(counts.filter((count) => count > 1))
  if (many.size > 1) return null
  const [shared = Math.max(0, ...counts)] = many
  return shared
}

/** A port's picture for the result at `index`. */
export const pick = <Item>(items: readonly Item[], index: number): Item | undefined =>
  items[items.length === 1 ? 0 : index]
