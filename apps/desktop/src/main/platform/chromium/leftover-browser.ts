// The browser of a killed application can hang in its own shutdown, and then keeps the profile for ever.
import { readFile, readlink, rm, writeFile } from 'node:fs/promises'
import { hostname } from 'node:os'
import path from 'node:path'
import { mayBeAway } from '@pelmoria/engine/basics'

const pidFile = (profile: string): string => path.join(profile, 'pelmoria-browser-pid')

/** The browser's own link to "HOST-PID"; it has none on Windows. */
const lockOf = (profile: string): string => path.join(profile, 'SingletonLock')

/**
 * Removes the lock of another PC's browser, at which ours would not start. It was copied with the data, or this PC had
 * another name when the browser was killed. On a network drive that browser may be running.
 */
export const removeForeignLock = async (profile: string): Promise<void> => {
  const holder = await readlink(lockOf(profile)).catch(() => undefined)
  if (!holder || holder.replace(/-\d+$/, '') === hostname() || mayBeAway(profile)) return
  await rm(lockOf(profile), { force: true })
}

/** Notes the browser that this start has brought up. */
export const noteBrowser = (profile: string, pid: number): Promise<void> =>
  writeFile(pidFile(profile), String(pid)).catch(() => {}) // a later start then asks the person to close it

/** Ends the browser that holds the profile, but only when an earlier start of ours brought it up. True if it did. */
export const endLeftoverBrowser = async (profile: string): Promise<boolean> => {
  try {
    const pid = Number(await readFile(pidFile(profile), 'utf8'))
    if (!(pid > 0 && (await readlink(lockOf(profile))) === `${hostname()}-${pid}`)) return false
    await rm(pidFile(profile))
    return process.kill(pid, 'SIGKILL')
  } catch {
    return false // it has gone meanwhile, or the browser has no such link, as on Windows.
  }
}
