import type { ChildProcess, SpawnOptions } from 'node:child_process'
import { constants, setPriority } from 'node:os'
import { signalTree } from './kill-tree'
import { type Start, spawnProcess } from './spawn-process'

/** How long a program may take to end once it was asked to. */
const GRACE_MS = 5000
/** How long what outlives a program may keep its output open. */
const CLOSE_MS = 2000

const OUTPUTS: SpawnOptions['stdio'] = ['ignore', 'pipe', 'pipe']

interface Timers {
  setTimeout(run: () => void, ms: number): { unref?(): unknown }
  clearTimeout(timer: object): void
}

export interface StopOptions {
  /** Stops the program. It does not start for a signal that has fired already. */
  signal?: AbortSignal
  /** Stops it too, after so many milliseconds. */
  timeout?: number
  /** How long it may take to end once it was asked to. With 0 it is killed at once. */
  graceMs?: number
  /** Stops only the program itself: what it has started is for the person, or goes on without us. */
  alone?: boolean
  /** Stops what it leaves behind as well. */
  leavesNothing?: boolean
  /** For long work: whatever else needs the processor gets it first. */
  inBackground?: boolean
  timers?: Timers
}

export interface Ending {
  /** Null when the program ended by a signal or did not start. */
  code: number | null
  signal: NodeJS.Signals | null
  timedOut: boolean
  /** Why it did not start. */
  error?: NodeJS.ErrnoException
}

interface StoppableProgram {
  /** Missing when it could not even be tried. */
  child?: ChildProcess
  /** Its end, with all of its output read. Never fails. */
  ended: Promise<Ending>
  stop(): void
}

/**
 * Starts a program that can be stopped with everything that it starts: it is asked to end, and what is left after a while
 * is killed. Ctrl+C in the terminal does not reach it: that is a quit, and would look like a failure of the program.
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
  const detached = process.platform !== 'win32' // It then leads a group of its own.
  let child: ChildProcess
  try {
    signal?.throwIfAborted()
    child = spawnProcess(program, args, { stdio: OUTPUTS, ...spawning, detached }, start)
  } catch (error) {
    const ending = { code: null, signal: null, timedOut: false, error: error as Error }
    return { ended: Promise.resolve(ending), stop() {} }
  }

  if (inBackground && child.pid) lowerPriority(child.pid)

  const waiting: object[] = []
  const after = (ms: number, run: () => void) => waiting.push(timers.setTimeout(run, ms))
  let state: 'running' | 'stopping' | 'ended' = 'running'
  let timedOut = false
  let resolve: (ending: Ending) => void
  const ended = new Promise<Ending>((done) => {
    resolve = done
  })

  const end = (code = child.exitCode, endedBy = child.signalCode, error?: Error) => {
    if (state === 'ended') return
    state = 'ended'
    for (const timer of waiting) timers.clearTimeout(timer)
    signal?.removeEventListener('abort', stop)
    if (leavesNothing) endTree()
    resolve({ code, signal: endedBy, timedOut, error })
  }
  const send = (signal: NodeJS.Signals | 0) => (alone ? child.kill(signal) : signalTree(child, signal))
  const endTree = () => {
    if (!send(graceMs > 0 ? 'SIGTERM' : 'SIGKILL') || graceMs === 0) return
    const killing = timers.setTimeout(() => send('SIGKILL'), graceMs)
    killing.unref?.()
    // What it started may take longer than the program itself, and then needs the second signal.
    child.once('exit', () => send(0) || timers.clearTimeout(killing))
  }
  const stop = () => {
    if (state !== 'running') return
    state = 'stopping'
    endTree()
    after(graceMs + CLOSE_MS, end)
  }

  child.on('error', (error) => child.pid === undefined && end(null, null, error))
  child.once('close', end)
  if (leavesNothing) child.once('exit', () => after(CLOSE_MS, end))
  signal?.addEventListener('abort', stop)
  if (timeout !== undefined)
    after(timeout, () => {
      timedOut = true
      stop()
    })
  return { child, ended, stop }
}

/** Threads take it over from the one that starts them, so it is set before the program has any. */
const lowerPriority = (pid: number): void => {
  try {
    setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL)
  } catch {
    // It has ended already, or the system refuses: it then works like any other.
  }
}
