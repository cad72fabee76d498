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
  /** The fields passed in the environment. For a file, the variable contains the path of a temporary copy. */
  fields: readonly SecretValue[]
  /** More values to hide in the output. */
  scanFor: readonly SecretValue[]
  tmpRoot: string
  timeoutSec: number
  signal?: AbortSignal
  /**
   * Called just before the start, since the preparation takes time. Throws if something has changed that the run
   * depends on.
   */
  beforeStart?(): void
  baseEnv?: NodeJS.ProcessEnv
  /** Returns a scanner for these values. The caller may have one in its cache. */
  scannerOf?(values: readonly SecretValue[]): SecretScanner
}

export interface RunResult {
  /** Null if a signal ended the program, or if it never started. */
  exit: number | null
  /** The signal, or the error code of the failed start. */
  signal?: string
  stdout: string
  stderr: string
  /** The number of hidden values. */
  redacted: number
  timedOut?: true
}

/**
 * Runs a program with vault fields in its environment. Rejects only if a file field cannot be read or written, or if
 * `beforeStart` throws.
 */
export const runWithSecrets = async (request: RunRequest, clock: Clock = systemClock): Promise<RunResult> => {
  const hidden = valuesToHide(request)
  const scanner = request.scannerOf?.(hidden) ?? new SecretScanner(hidden)
  await scanner.prepare(request.signal)
  const folder = path.join(request.tmpRoot, randomBytes(8).toString('hex'))
  try {
    const env = { ...(request.baseEnv ?? process.env), ...(await variablesOf(request.fields, folder)) }
    await setImmediate() // the work before this and starting a program both block the engine, so pause between them
    if (request.signal?.aborted) return notStarted('ABORT_ERR')
    request.beforeStart?.()
    return await runChild(request, env, scanner, clock)
  } finally {
    // Ignore a failure: the whole temporary folder is removed at the next start.
    await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})
  }
}

const valuesToHide = ({ scanFor, fields }: RunRequest): SecretValue[] => [
  ...scanFor,
  ...fields.filter((own) => !scanFor.some((one) => isDeepStrictEqual(one, own))),
]

/** The environment variables for the run. Writes the file fields into `folder`. */
const variablesOf = async (values: readonly SecretValue[], folder: string) => {
  const variables: Record<string, string> = {}
  for (const { field, type, value } of values) {
    const file = path.join(folder, field)
    if (type === 'file') {
      if (!value) throw new Error(VAULT_STORE_COPY.corrupt)
      await mkdir(folder, { recursive: true, mode: 0o700 })
      await writeFile(file, value, { encoding: 'base64', mode: 0o600, flag: 'wx' })
    }
    // Pasted keys are stored without the last line break, but OpenSSH rejects a private key without it.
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
    leavesNothing: true, // a process that stays would still have the secrets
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

/** The result of a program that could not start. `signal` is the error's code. */
const notStarted = (signal: string): RunResult => ({
  exit: null,
  signal,
  stdout: '',
  stderr: '',
  redacted: 0,
})
