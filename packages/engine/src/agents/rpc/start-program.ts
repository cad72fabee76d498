import type { ChildProcess } from 'node:child_process'
import { Readable, Writable } from 'node:stream'
import { killTree, type Start, spawnProcess } from '../../process'
import type { Launch } from '../launch'
import type { Environment } from '../search-path'
import { type RpcPeer, rpcOverChild } from './rpc-over-child'

/** How long a program may take to end its own commands and then itself. */
const END_GRACE_MS = 1000

export interface RpcProgram extends RpcPeer {
  /** The platform's error code when the program could not be started. */
  readonly startFailure: string | null
  /** Ends the program and everything that it started. */
  end(): void
}

/** Starts a program that speaks JSON-RPC. One that cannot be started fails every request. */
export const startProgram = (
  { command, args }: Pick<Launch, 'command' | 'args'>,
  { cwd, env }: { cwd: string; env: Environment },
  start?: Start,
): RpcProgram => {
  const detached = process.platform !== 'win32' // A group of its own can be ended as a whole.
  let child: ChildProcess | undefined
  let startFailure: string | null = null
  let running = true
  let killing: NodeJS.Timeout | undefined
  const exited = new Promise<number | null>((resolve) => {
    const notStarted = (error: NodeJS.ErrnoException) => {
      startFailure = error.code ?? error.message
      running = false
      resolve(null)
    }
    try {
      child = spawnProcess(command, args, { cwd, env, detached, stdio: 'pipe' }, start)
      child.once('error', notStarted)
      child.once('exit', (code) => {
        // Its commands may have outlived it. On Windows only the living can be traced.
        if (detached) killTree(child?.pid)
        running = false
        clearTimeout(killing)
        resolve(code)
      })
    } catch (error) {
      notStarted(error as NodeJS.ErrnoException)
    }
  })
  const stdin = child?.stdin ?? new Writable().destroy()
  const peer = rpcOverChild({
    stdin,
    stdout: child?.stdout ?? Readable.from([]),
    stderr: child?.stderr ?? Readable.from([]),
    exited,
  })
  return {
    ...peer,
    get startFailure() {
      return startFailure
    },
    end() {
      stdin.end()
      // Later the system may have given its number to another program.
      if (!running || killing || !child?.pid) return
      const { pid } = child
      if (!detached) return killTree(pid)
      // Only the program itself finds the commands that it runs outside of its group.
      askToEnd(pid)
      killing = setTimeout(() => killTree(pid), END_GRACE_MS)
    },
  }
}

const askToEnd = (group: number): void => {
  try {
    process.kill(-group, 'SIGTERM')
  } catch {
    // It has just ended by itself.
  }
}
