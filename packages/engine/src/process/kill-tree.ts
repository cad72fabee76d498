import { type Start, spawnProcess } from './spawn-process'

/**
 * Kills a program with everything that it started. Outside Windows that is its process group, so the program must have
 * been started as the leader of one (`detached`). Never fails.
 */
export const killTree = (
  pid: number | undefined,
  platform: NodeJS.Platform = process.platform,
  start?: Start,
): void => {
  if (!pid) return
  try {
    if (platform !== 'win32') process.kill(-pid, 'SIGKILL')
    else {
      const args = ['/T', '/F', '/PID', String(pid)]
      spawnProcess('taskkill', args, { stdio: 'ignore' }, start).on('error', () => {})
    }
  } catch {
    // It is gone already, or not ours to end.
  }
}
