// The browser of a killed application can hang in its own shutdown, and then keeps the profile for ever.
import { readFile, readlink, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'

const pidFile = (profile: string): string => path.join(profile, 'pelmoria-browser-pid')

/** Notes the browser that this start has brought up. */
export const noteBrowser = (profile: string, pid: number): Promise<void> =>
  writeFile(pidFile(profile), String(pid)).catch(() => {}) // a later start then asks the person to close it

/** Ends the browser that holds the profile, but only when an earlier start of ours brought it up. True if it did. */
export const endLeftoverBrowser = async (profile: string): Promise<boolean> => {
  try {
    const pid = Number(await readFile(pidFile(profile), 'utf8'))
    const holder = await readlink(path.join(profile, 'SingletonLock')) // "HOST-PID"
    if (!(pid > 0 && holder.endsWith(`-${pid}`))) return false
    await rm(pidFile(profile))
    return process.kill(pid, 'SIGKILL')
  } catch {
    return false // it has gone meanwhile, or the browser has no such link, as on Windows.
  }
}
