import type { ChildProcess } from 'node:child_process'
import { spawnProcess } from './spawn-process'

/** A program by its id, and whether it has ended where that is known. */
type Target = Pick<ChildProcess, 'pid'> & Partial<Pick<ChildProcess, 'exitCode' | 'signalCode'>>

/**
 * Sends a signal to a program and everything that it started; false when there is none of them. Outside Windows that
 * is its process group, so the program must have been started as the leader of one (`startStoppable`). Windows has no
 * signals and always kills. Never fails.
 */
export const signalTree = (
  { pid, exitCode = null, signalCode = null }: Target,
  signal: NodeJS.Signals | 0,
): boolean => {
  if (!pid) return false
  try {
    if (process.platform !== 'win32') return process.kill(-pid, signal)
    // Windows may have given the id of an ended program to another one.
    if (exitCode !== null || signalCode !== null) return false
    spawnProcess('taskkill', ['/T', '/F', '/PID', String(pid)], { stdio: 'ignore' }).on('error', () => {})
    return true
  } catch {
    return false // It is gone already, or not ours to end.
  }
}

export const killTree = (program: Target): void => {
  signalTree(program, 'SIGKILL')
}
