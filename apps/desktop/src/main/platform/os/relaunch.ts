import { spawn } from 'node:child_process'
import { statSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'

/** This environment variable holds the id of the process that the started program waits for. */
const PREDECESSOR_VARIABLE = 'PELMORIA_START_AFTER'

/** Starts a program or a Node.js script, which waits for the end of this process before it takes the instance lock. */
export function startSuccessor(program: string, args: string[]): void {
  const { uid } = statSync(program)
  const person = process.getuid?.()
  // The path comes from another instance, so the program must belong to the person or to the system.
  if (person !== undefined && uid !== person && uid !== 0)
    throw new Error(`${program} belongs to someone else`)
  const isScript = program.endsWith('.mjs')
  spawn(isScript ? process.execPath : program, isScript ? [program, ...args] : args, {
    detached: true,
    stdio: 'ignore',
    env: { ...process.env, [PREDECESSOR_VARIABLE]: String(process.pid) },
  }).unref()
}

/** Waits for the end of the process that started this one. */
export async function waitForPredecessor(env: NodeJS.ProcessEnv = process.env): Promise<void> {
  const pid = Number(env[PREDECESSOR_VARIABLE])
  delete env[PREDECESSOR_VARIABLE] // child processes must not wait for it
  while (pid > 0 && isRunning(pid)) await pause(10)
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch {
    return false
  }
}
