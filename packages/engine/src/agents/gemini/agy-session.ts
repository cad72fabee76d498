/** Prefix of stored session ids of `agy`, so that a later start knows which program owns them. */
const AGY_SESSION_PREFIX = 'agy:'

export const isAgySession = (stored: string | null | undefined): boolean =>
  stored?.startsWith(AGY_SESSION_PREFIX) ?? false

/** The session id without our prefix, as the program knows it. */
export const programSessionId = (stored: string): string =>
  isAgySession(stored) ? stored.slice(AGY_SESSION_PREFIX.length) : stored

export const storedSessionId = (kind: 'gemini' | 'agy', id: string): string =>
  kind === 'agy' ? AGY_SESSION_PREFIX + id : id
