const SPACING_MS = 30_000

/** For the whole page, so that a new frame does not earn a mod another toast. */
const lastShown = new Map<string, number>()

/** Whether the mod may raise a toast now; if so, that counts as one. */
export const notifyAllowed = (conversation: string, modId: string, now = performance.now()): boolean => {
  const key = `${conversation}\n${modId}`
  const last = lastShown.get(key)
  if (last !== undefined && now - last < SPACING_MS) return false
  lastShown.set(key, now)
  return true
}
