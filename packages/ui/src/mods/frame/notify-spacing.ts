const SPACING_MS = 30_000

/** Shared by all frames, so that a mod cannot get another toast by reloading its frame. */
const lastShown = new Map<string, number>()

/** Whether the mod may show a toast now. If so, the toast is counted. */
export const notifyAllowed = (conversation: string, modId: string, now = performance.now()): boolean => {
  const key = `${conversation}\n${modId}`
  const last = lastShown.get(key)
  if (last !== undefined && now - last < SPACING_MS) return false
  lastShown.set(key, now)
  return true
}
