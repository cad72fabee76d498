import type { ChildProcess, SpawnOptions } from 'node:child_process'
import { constants, setPriority } from 'node:os'
import { signalTree } from './kill-tree'
import { type Start, spawnProcess } from './spawn-process'

/** How long a program may take to end after SIGTERM, before it is killed. */
const GRACE_MS = 5000
/** How long to wait for the output to close, which other processes may still hold open after the program's end. */
const CLOSE_MS = 2000

const OUTPUTS: SpawnOptions['stdio'] = ['ignore', 'pipe', 'pipe']

interface Timers {
  setTimeout(run: () => void, ms: number): { unref?(): unknown }
  clearTimeout(timer: object): void
}

export interface StopOptions {
  /** Stops the program. If it is already aborted, the program does not start. */
  signal?: AbortSignal
  /** Stops the program after this many milliseconds. */
  timeout?: number
  /** How long the program may take to end after SIGTERM. With 0 it is killed at once. */
  graceMs?: number
  /** Stops only the program itself. What it has started keeps running, such as a window for the person. */
  alone?: boolean
  /** Also stops the processes that remain after the program has ended by itself. */
  leavesNothing?: boolean
  /** Lowers the priority, for long work. */
  inBackground?: boolean
  timers?: Timers
}

export interface Ending {
  /** Null if a signal ended the program or if it did not start. */
  code: number | null
  signal: NodeJS.Signals | null
  timedOut: boolean
  /** The reason why the program did not start. */
  error?: NodeJS.ErrnoException
}

interface StoppableProgram {
  /** Undefined if the start itself threw an error, or if the signal was already aborted. */
  child?: ChildProcess
  /**
   * Resolves after the program has ended and all of its output was read, but after a stop does not wait long for that.
   * Never rejects.
   */
  ended: Promise<Ending>
  stop(): void
}

/**
 * Starts a program that can be stopped together with everything it has started: first with SIGTERM, and after some time
 * with SIGKILL. Ctrl+C in the terminal does not reach the program. That key quits the application, and the program's
 * end would look like a failure.
 */
export const startStoppable = (
  program: string,
  args: readonly string[],
  options: SpawnOptions & StopOptions = {},
  start?: Start,
): StoppableProgram => {
  const {
    signal,
    timeout,
    graceMs = GRACE_MS,
    alone,
    leavesNothing,
    inBackground,
    timers = globalThis as Timers,
    ...spawning
  } = options
  const detached = process.platform !== 'win32' // makes the program the leader of a process group
  let child: ChildProcess
  try {
    signal?.throwIfAborted()
    child = spawnProcess(program, args, { stdio: OUTPUTS, ...spawning, detached }, start)
  } catch (error) {
    const ending = { code: null, signal: null, timedOut: false, error: error as Error }
    return { ended: Promise.resolve(ending), stop() {} }
  }

  if (inBackground && child.pid) lowerPriority(child.pid)

  const timersToClear: object[] = []
  const startTimer = (ms: number, run: () => void) => timersToClear.push(timers.setTimeout(run, ms))
  let state: 'running' | 'stopping' | 'ended' = 'running'
  let timedOut = false
  let resolve: (ending: Ending) => void
  const ended = new Promise<Ending>((done) => {
    resolve = done
  })

  const end = (code = child.exitCode, endedBy = child.signalCode, error?: Error) => {
    if (state === 'ended') return
    state = 'ended'
    for (const timer of timersToClear) timers.clearTimeout(timer)
    signal?.removeEventListener('abort', stop)
    if (leavesNothing) endTree()
    resolve({ code, signal: endedBy, timedOut, error })
  }
  const send = (signal: NodeJS.Signals | 0) => (alone ? child.kill(signal) : signalTree(child, signal))
  const endTree = () => {
    if (!send(graceMs > 0 ? 'SIGTERM' : 'SIGKILL') || graceMs === 0) return
    const killing = timers.setTimeout(() => send('SIGKILL'), graceMs)
    killing.unref?.()
    // Signal 0 tells whether processes that the program started are still running. They then need SIGKILL.
    child.once('exit', () => send(0) || timers.clearTimeout(killing))
  }
  const stop = () => {
    if (state !== 'running') return
    state = 'stopping'
    endTree()
    startTimer(graceMs + CLOSE_MS, end)
  }

  child.on('error', (error) => child.pid === undefined && end(null, null, error))
  child.once('close', end)
  if (leavesNothing) child.once('exit', () => startTimer(CLOSE_MS, end))
  signal?.addEventListener('abort', stop)
  if (timeout !== undefined)
    startTimer(timeout, () => {
      timedOut = true
      stop()
    })
  return { child, ended, stop }
}

/** Call this right after the start, since only threads created later inherit the priority. */
const lowerPriority = (pid: number): void => {
  try {
    setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL)
  } catch {
    // The program has ended, or the system refuses. It then runs with normal priority.
  }
}
