/** A version as numbers to compare. The fourth makes a pre-release lower than its release. */
const parseVersion = (version: string): number[] | undefined => {
  const [, major, minor, patch, prerelease] = /^(\d+)\.(\d+)\.(\d+)(-)?/.exec(version) ?? []
  return major === undefined ? undefined : [Number(major), Number(minor), Number(patch), prerelease ? -1 : 0]
}

/** Whether `version` is at least `needed`; undefined if it cannot be read. */
export const isAtLeast = (version: string | null | undefined, needed: string): boolean | undefined => {
  const found = parseVersion(version ?? '')
  const wanted = parseVersion(needed) ?? []
  if (!found) return undefined
  const difference = found.map((part, i) => part - (wanted[i] ?? 0)).find((d) => d !== 0) ?? 0
  return difference >= 0
}
