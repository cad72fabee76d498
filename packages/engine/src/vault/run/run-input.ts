import { fields, splitEnvEntry } from '@pelmoria/contract'

export const MAX_ARGS = 100
export const MAX_ENTRIES = 32
export const RUN_TIMEOUT_MAX_S = 3600
const MAX_ARG = 4096

/** An item's name and one of its fields. A login's authenticator key cannot be named. */
const ENTRY = /^[a-z0-9][a-z0-9-]{0,39}\.(?:[A-Z][A-Z0-9_]{0,63}|username|password)$/

/** A program to run with vault fields in its environment. */
export interface RunInput {
  argv: [program: string, ...args: string[]]
  /** Fields of vault items, each as "item-name.FIELD". */
  env: string[]
  cwd?: string
  timeoutSec?: number
}

/** The environment variable that passes the field to a program. */
export const envName = (field: string): string =>
  field === 'username' || field === 'password' ? `VAULT_${field.toUpperCase()}` : field

/** The names of the items in the entries, without duplicates and in the same order. */
export const itemNames = (env: readonly string[]): string[] => [
  ...new Set(env.map((entry) => splitEnvEntry(entry).name)),
]

/** Returns the validated input; null if it is invalid. */
export const runInput = (input: unknown): RunInput | null => {
  const { argv, env, cwd, timeoutSec } = fields(input)
  if (!isArgv(argv) || !isEnv(env)) return null
  if (cwd !== undefined && !isText(cwd)) return null
  if (timeoutSec !== undefined && !isTimeout(timeoutSec)) return null
  return { argv, env, ...(cwd !== undefined && { cwd }), ...(timeoutSec !== undefined && { timeoutSec }) }
}

/**
 * Identifies a run by its program, arguments, vault entries and folder, so that a decision holds for no other run. The
 * time limit does not count. Empty for an invalid input.
 */
export const runKey = (input: unknown): string => {
  const run = runInput(input)
  return run ? JSON.stringify({ argv: run.argv, env: run.env, cwd: run.cwd ?? null }) : ''
}

const isText = (value: unknown): value is string => typeof value === 'string' && !value.includes('\0')

const isList = (value: unknown, max: number): value is string[] =>
  Array.isArray(value) && value.length >= 1 && value.length <= max && value.every(isText)

const isArgv = (argv: unknown): argv is RunInput['argv'] =>
  isList(argv, MAX_ARGS) && argv[0] !== '' && argv.every((arg) => arg.length <= MAX_ARG)

/** Whether each entry names a field, and no two fill the same environment variable. */
const isEnv = (env: unknown): env is string[] =>
  isList(env, MAX_ENTRIES) &&
  env.every((entry) => ENTRY.test(entry)) &&
  new Set(env.map((entry) => envName(splitEnvEntry(entry).field))).size === env.length

const isTimeout = (seconds: unknown): seconds is number =>
  typeof seconds === 'number' && Number.isInteger(seconds) && seconds >= 1 && seconds <= RUN_TIMEOUT_MAX_S
