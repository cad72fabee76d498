// After the application was killed, its browser can hang while it shuts down. It then locks the profile for ever.
import { readFile, readlink, rm, writeFile } from 'node:fs/promises'
import { hostname } from 'node:os'
import path from 'node:path'

const pidFile = (profile: string): string => path.join(profile, 'pelmoria-browser-pid')

/** The browser's lock file: a link to "HOST-PID". On Windows there is none. */
const lockOf = (profile: string): string => path.join(profile, 'SingletonLock')

/**
 * Removes a lock that has another host name, with which our browser would not start. The profile was copied from
 * another PC, or this PC was renamed. On a network drive the lock stays, since that other browser may be running.
 */
export const removeForeignLock = async (profile: string): Promise<void> => {
  const holder = await readlink(lockOf(profile)).catch(() => undefined)
  if (!holder || holder.replace(/-\d+$/, '') === hostname()) return
  const { mayBeAway } = await import('@pelmoria/engine/basics') // imported here because it would delay the browser
  if (!mayBeAway(profile)) await rm(lockOf(profile), { force: true })
}

/** Saves the process id of the browser that this start has launched. */
export const saveBrowserId = (profile: string, pid: number): Promise<void> =>
  writeFile(pidFile(profile), String(pid)).catch(() => {}) // then a later start asks the person to close the browser

/**
 * Ends the browser that locks the profile, but only if an earlier start of ours launched it. Returns whether it did.
 */
export const endLeftoverBrowser = async (profile: string): Promise<boolean> => {
  try {
    const pid = Number(await readFile(pidFile(profile), 'utf8'))
    if (!(pid > 0 && (await readlink(lockOf(profile))) === `${hostname()}-${pid}`)) return false
    await rm(pidFile(profile))
    return process.kill(pid, 'SIGKILL')
  } catch {
    return false // it has ended meanwhile, or there is no lock file, as on Windows
  }
}
