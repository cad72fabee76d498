import { Readable, Writable } from 'node:stream'
import { killTree, type Start, startStoppable } from '../../process'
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
  const options = { cwd, env, stdio: 'pipe', graceMs: END_GRACE_MS } as const
  const { child, ended, stop } = startStoppable(command, args, options, start)
  let startFailure: string | null = null
  const exited = new Promise<number | null>((resolve) => {
    child?.once('exit', (code) => {
      killTree(child) // Its commands may have outlived it. On Windows only the living can be traced.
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
      // Only the program itself finds the commands that it runs outside of its group, so it is asked first.
      stop()
    },
  }
}
