/** The three numbers that a version text begins with, or nothing. */
const numbers = (version: string): number[] | undefined => {
  const match = /^(\d+)\.(\d+)\.(\d+)/.exec(version)
  return match?.slice(1).map(Number)
}

/** Whether a version is at least another; undefined when it cannot be read. */
export const isAtLeast = (version: string | null | undefined, needed: string): boolean | undefined => {
  const found = numbers(version ?? '')
  const wanted = numbers(needed) ?? []
  if (!found) return undefined
  const difference = found.map((part, i) => part - (wanted[i] ?? 0)).find((d) => d !== 0) ?? 0
  return difference >= 0
}
