import { Readable, Writable } from 'node:stream'
import { killTree, type Start, startStoppable } from '../../process'
import type { Launch } from '../launch'
import type { Environment } from '../search-path'
import { type RpcPeer, rpcOverChild } from './rpc-over-child'

/** How long a program may take to end its commands and itself. */
const END_GRACE_MS = 1000

export interface RpcProgram extends RpcPeer {
  /** The system's error code if the program could not be started; otherwise null. */
  readonly startFailure: string | null
  /** Ends the program and all processes that it started. */
  end(): void
}

/** Starts a program that speaks JSON-RPC. If it cannot be started, every request fails. */
export const startProgram = (
  { command, args }: Pick<Launch, 'command' | 'args'>,
  { cwd, env }: { cwd: string; env: Environment },
  start?: Start,
): RpcProgram => {
  const options = { cwd, env, stdio: 'pipe', graceMs: END_GRACE_MS } as const
  const { child, ended, stop } = startStoppable(command, args, options, start)
  let startFailure: string | null = null
  const exited = new Promise<number | null>((resolve) => {
    child?.once('exit', (code) => {
      killTree(child) // the program's commands may still be running; on Windows they cannot be found after its end
      resolve(code)
    })
    void ended.then(({ code, error }) => {
      if (error) startFailure = error.code ?? error.message
      resolve(code)
    })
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
      // `stop` first sends SIGTERM: only the program itself can end its commands outside of its process group.
      stop()
    },
  }
}
