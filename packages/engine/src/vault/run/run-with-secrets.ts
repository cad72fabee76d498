import { randomBytes } from 'node:crypto'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { SecretValue } from '@pelmoria/contract'
import { type Clock, systemClock } from '../../core'
import { startStoppable } from '../../process'
import { SecretScanner } from '../scan/secret-scanner'
import { VAULT_STORE_COPY } from '../texts'
import { outputTail } from './output-tail'
import { envName } from './run-input'

export interface RunRequest {
  program: string
  args: readonly string[]
  cwd: string
  /** What goes into the environment; a file goes in as the path of a temporary copy. */
  fields: readonly SecretValue[]
  /** What is hidden in the output besides `fields`. */
  scanFor: readonly SecretValue[]
  tmpRoot: string
  timeoutSec: number
  signal?: AbortSignal
  /** Getting ready takes a while. What must still be so then is tested here, and throws. */
  beforeStart?(): void
  baseEnv?: NodeJS.ProcessEnv
  /** For a caller that may have the scanner for these values already. */
  scannerOf?(values: readonly SecretValue[]): SecretScanner
}

export interface RunResult {
  /** Null when a signal ended the program, or when it never started. */
  exit: number | null
  /** That signal, or the code of the failed start. */
  signal?: string
  stdout: string
  stderr: string
  /** How many markers stand for hidden values. */
  redacted: number
  timedOut?: true
}

/**
 * Runs a program with vault fields in its environment. Fails only when a file field cannot be read or written, or in
 * `beforeStart`.
 */
export const runWithSecrets = async (request: RunRequest, clock: Clock = systemClock): Promise<RunResult> => {
  const hidden = valuesToHide(request)
  const scanner = request.scannerOf?.(hidden) ?? new SecretScanner(hidden)
  await scanner.prepare(request.signal)
  const folder = path.join(request.tmpRoot, randomBytes(8).toString('hex'))
  try {
    const env = { ...(request.baseEnv ?? process.env), ...(await variablesOf(request.fields, folder)) }
    await setImmediate() // Starting a program holds the engine up, and so has the work before it.
    if (request.signal?.aborted) return notStarted('ABORT_ERR')
    request.beforeStart?.()
    return await runChild(request, env, scanner, clock)
  } finally {
    // What stays goes with the whole temporary folder at the next start.
    await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})
  }
}

const valuesToHide = ({ scanFor, fields }: RunRequest): SecretValue[] => [
  ...scanFor,
  ...fields.filter((own) => !scanFor.some((one) => isDeepStrictEqual(one, own))),
]

const variablesOf = async (values: readonly SecretValue[], folder: string) => {
  const variables: Record<string, string> = {}
  for (const { field, type, value } of values) {
    const file = path.join(folder, field)
    if (type === 'file') {
      if (!value) throw new Error(VAULT_STORE_COPY.corrupt)
      await mkdir(folder, { recursive: true, mode: 0o700 })
      await writeFile(file, value, { encoding: 'base64', mode: 0o600, flag: 'wx' })
    }
    // Pasted keys are kept without the end of their last line, and OpenSSH refuses a private key that lacks it.
    variables[envName(field)] = type === 'file' ? file : value.replace(/(\n.*[^\n])$/, '$1\n')
  }
  return variables
}

const runChild = async (
  { program, args, cwd, timeoutSec, signal }: RunRequest,
  env: NodeJS.ProcessEnv,
  scanner: SecretScanner,
  clock: Clock,
): Promise<RunResult> => {
  const { child, ended } = startStoppable(program, args, {
    cwd,
    env,
    signal,
    timeout: timeoutSec * 1000,
    timers: clock,
    leavesNothing: true, // It would still have the secrets.
  })
  const endStdout = outputTail(child?.stdout, scanner)
  const endStderr = outputTail(child?.stderr, scanner)
  const { code, signal: endedBy, timedOut, error } = await ended
  if (error) return notStarted(error.code ?? 'error')
  const [stdout, stderr] = [endStdout(), endStderr()]
  return {
    exit: code,
    ...(endedBy && { signal: endedBy }),
    stdout: stdout.text,
    stderr: stderr.text,
    redacted: stdout.redacted + stderr.redacted,
    ...(timedOut && { timedOut }),
  }
}

const notStarted = (signal: string): RunResult => ({
  exit: null,
  signal,
  stdout: '',
  stderr: '',
  redacted: 0,
})
