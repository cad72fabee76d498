/** Returns -1, 0 or 1. Only major, minor and patch are compared: "v1.2.3-beta.4" equals "1.2.3". */
export const compareVersions = (a: string, b: string): -1 | 0 | 1 => {
  const left = versionNumbers(a)
  const right = versionNumbers(b)
  for (let i = 0; i < 3; i++) {
    const difference = (left[i] ?? 0) - (right[i] ?? 0)
    if (difference !== 0) return difference < 0 ? -1 : 1
  }
  return 0
}

const versionNumbers = (version: string): number[] =>
  version
    .replace(/^v/, '')
    .split(/[.+-]/, 3)
    .map((piece) => Number.parseInt(piece, 10) || 0)

/** What a second start of the application reports to the running one. */
export interface Instance {
  version: string
  exe: string
}

/** Returns the second instance if it is a newer build than this one, otherwise null. */
export const newerNewcomer = (mine: string, data: unknown): Instance | null => {
  if (typeof data !== 'object' || data === null) return null
  const { version, exe } = data as Partial<Record<keyof Instance, unknown>>
  if (typeof version !== 'string' || typeof exe !== 'string' || !version || !exe) return null
  return compareVersions(version, mine) === 1 ? { version, exe } : null
}
