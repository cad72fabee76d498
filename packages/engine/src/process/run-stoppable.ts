import type { ChildProcess } from 'node:child_process'
import { killTree, signalTree } from './kill-tree'
import { type Start, spawnProcess } from './spawn-process'

/** How long a program may take to end once it was asked to. */
const GRACE_MS = 5000

interface StoppableOptions {
  cwd?: string
  env?: NodeJS.ProcessEnv
  /** Stops it. */
  signal: AbortSignal
  /** Stops it too. */
  timeoutMs?: number
  /** How many characters of the end of its output are kept. */
  keep: number
  onStdout?(text: string): void
}

interface StoppableResult {
  /** Null when it ended by a signal or could not start. */
  code: number | null
  /** Both streams together. */
  output: string
  timedOut: boolean
}

/**
 * Runs a program to its end. To stop it, it is asked to end with all that it started, and killed when that takes too
 * long. Never fails.
 */
export const runStoppable = (
  program: string,
  args: readonly string[],
  { cwd, env, signal, timeoutMs, keep, onStdout }: StoppableOptions,
  start?: Start,
): Promise<StoppableResult> =>
  new Promise((resolve) => {
    let output = ''
    let timedOut = false
    let limit: NodeJS.Timeout | undefined
    let lastResort: NodeJS.Timeout | undefined
    const append = (text: string) => {
      output = (output + text).slice(-keep)
    }
    const finish = (code: number | null) => {
      clearTimeout(limit)
      clearTimeout(lastResort)
      signal.removeEventListener('abort', stop)
      resolve({ code, output, timedOut })
    }
    const stop = () => {
      if (lastResort) return
      signalTree(child.pid, 'SIGTERM')
      lastResort = setTimeout(() => killTree(child.pid), GRACE_MS)
    }

    if (signal.aborted) return finish(null)
    let child: ChildProcess
    try {
      const detached = process.platform !== 'win32'
      child = spawnProcess(program, args, { cwd, env, detached, stdio: ['ignore', 'pipe', 'pipe'] }, start)
    } catch (error) {
      append((error as Error).message)
      return finish(null)
    }
    child.stdout?.setEncoding('utf8').on('data', (text: string) => {
      append(text)
      onStdout?.(text)
    })
    child.stderr?.setEncoding('utf8').on('data', append)
    child.on('error', (error) => {
      append(error.message)
      if (child.pid === undefined) finish(null)
    })
    child.once('close', finish)
    signal.addEventListener('abort', stop, { once: true })
    if (timeoutMs !== undefined) {
      limit = setTimeout(() => {
        timedOut = true
        stop()
      }, timeoutMs)
    }
  })
