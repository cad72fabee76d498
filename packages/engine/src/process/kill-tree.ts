import { type Start, spawnProcess } from './spawn-process'

/**
 * Sends a signal to a program and everything that it started; false when there is none of them. Outside Windows that
 * is its process group, so the program must have been started as the leader of one (`detached`). Windows has no
 * signals and always kills. Never fails.
 */
export const signalTree = (
  pid: number | undefined,
  signal: NodeJS.Signals,
  platform: NodeJS.Platform = process.platform,
  start?: Start,
): boolean => {
  if (!pid) return false
  try {
    if (platform !== 'win32') process.kill(-pid, signal)
    else {
      const args = ['/T', '/F', '/PID', String(pid)]
      spawnProcess('taskkill', args, { stdio: 'ignore' }, start).on('error', () => {})
    }
    return true
  } catch {
    return false // It is gone already, or not ours to end.
  }
}

export const killTree = (pid: number | undefined, platform?: NodeJS.Platform, start?: Start): void => {
  signalTree(pid, 'SIGKILL', platform, start)
}
