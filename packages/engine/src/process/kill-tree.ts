import type { ChildProcess } from 'node:child_process'
import { spawnProcess } from './spawn-process'

/** A process by its id. `exitCode` and `signalCode` tell whether it has ended, if known. */
type Target = Pick<ChildProcess, 'pid'> & Partial<Pick<ChildProcess, 'exitCode' | 'signalCode'>>

/**
 * Sends a signal to a program and to everything it has started. Returns false if none of these processes exists. On
 * Linux and macOS this signals a process group, so start the program with `startStoppable`, which makes it a group
 * leader. Windows has no signals, so there every signal kills. Never throws.
 */
export const signalTree = (
  { pid, exitCode = null, signalCode = null }: Target,
  signal: NodeJS.Signals | 0,
): boolean => {
  if (!pid) return false
  try {
    if (process.platform !== 'win32') return process.kill(-pid, signal)
    // Windows may already have given this process id to another program.
    if (exitCode !== null || signalCode !== null) return false
    spawnProcess('taskkill', ['/T', '/F', '/PID', String(pid)], { stdio: 'ignore' }).on('error', () => {})
    return true
  } catch {
    return false // it has ended, or belongs to another user
  }
}

export const killTree = (program: Target): void => {
  signalTree(program, 'SIGKILL')
}
