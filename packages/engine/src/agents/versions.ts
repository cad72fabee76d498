/** The three numbers at the start of a version, or undefined. A pre-release counts as lower than its release. */
const numbers = (version: string): number[] | undefined => {
  const [, major, minor, patch, trial] = /^(\d+)\.(\d+)\.(\d+)(-)?/.exec(version) ?? []
  return major === undefined ? undefined : [Number(major), Number(minor), Number(patch), trial ? -1 : 0]
}

/** Whether `version` is at least `needed`; undefined if it cannot be read. */
export const isAtLeast = (version: string | null | undefined, needed: string): boolean | undefined => {
  const found = numbers(version ?? '')
  const wanted = numbers(needed) ?? []
  if (!found) return undefined
  const difference = found.map((part, i) => part - (wanted[i] ?? 0)).find((d) => d !== 0) ?? 0
  return difference >= 0
}
