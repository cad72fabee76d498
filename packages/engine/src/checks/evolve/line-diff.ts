/** A diff is computed only if the product of both line counts is not larger than this. */
const MAX_CELLS = 4_000_000

/** All lines with "+", "-" or a space in front, by the longest common subsequence. Deletions come first. */
const markedRows = (old: string[], fresh: string[]): string[] => {
  const width = fresh.length + 1
  const table = new Uint16Array((old.length + 1) * width)
  const commonFrom = (i: number, j: number) => table[i * width + j] ?? 0
  for (let i = old.length - 1; i >= 0; i--) {
    for (let j = fresh.length - 1; j >= 0; j--) {
      table[i * width + j] =
        old[i] === fresh[j]
          ? commonFrom(i + 1, j + 1) + 1
          : Math.max(commonFrom(i + 1, j), commonFrom(i, j + 1))
    }
  }
  const rows: string[] = []
  let [i, j] = [0, 0]
  while (i < old.length || j < fresh.length) {
    if (old[i] === fresh[j]) {
      rows.push(`  ${old[i++]}`)
      j++
    } else if (i < old.length && (j === fresh.length || commonFrom(i + 1, j) >= commonFrom(i, j + 1))) {
      rows.push(`- ${old[i++]}`)
    } else rows.push(`+ ${fresh[j++]}`)
  }
  return rows
}

/**
 * The changed lines, with one line of context on each side. Texts that are too long to compare give the whole new text.
 */
export const lineDiff = (before: string, after: string): string => {
  const [old, fresh] = [before.split(/\r?\n/), after.split(/\r?\n/)]
  if (old.length * fresh.length > MAX_CELLS) return after
  const rows = markedRows(old, fresh)
  const shown = (index: number) =>
    [index - 1, index, index + 1].some((near) => /^[-+]/.test(rows[near] ?? ''))
  return rows
    .flatMap((row, index) => {
      if (shown(index)) return row
      return index === 0 || shown(index - 1) ? '  …' : []
    })
    .join('\n')
}

/** What the person sees: a new file completely, otherwise the diff. */
export const changeText = (current: string | null, after: string): string =>
  current === null ? after : lineDiff(current, after)
