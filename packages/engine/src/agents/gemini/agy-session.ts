/** Marks the stored sessions of `agy`, so that a later start knows which program owns them. */
const AGY_SESSION_PREFIX = 'agy:'

export const isAgySession = (stored: string | null | undefined): boolean =>
  stored?.startsWith(AGY_SESSION_PREFIX) ?? false

/** The name under which the program itself knows a stored session. */
export const ownSessionId = (stored: string): string =>
  isAgySession(stored) ? stored.slice(AGY_SESSION_PREFIX.length) : stored

export const storedSessionId = (kind: 'gemini' | 'agy', id: string): string =>
  kind === 'agy' ? AGY_SESSION_PREFIX + id : id
