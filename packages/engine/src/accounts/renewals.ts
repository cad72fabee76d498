import { type Clock, isRecent } from '../core'

const RENEW_EVERY_MS = 10 * 60_000

/**
 * Returns a function that renews the login of a folder at most every ten minutes, since each renewal starts a program.
 */
export const throttleRenewals = (clock: Clock, renew: (folder: string) => Promise<void>) => {
  const triedAt = new Map<string, number>()
  return async (folder: string): Promise<void> => {
    if (isRecent(triedAt.get(folder) ?? Number.NEGATIVE_INFINITY, RENEW_EVERY_MS, clock)) return
    triedAt.set(folder, clock.now())
    await renew(folder)
  }
}
