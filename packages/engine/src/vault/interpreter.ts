import { realpathSync, statSync } from 'node:fs'
import path from 'node:path'
import type { InterpreterKind } from '@pelmoria/contract'
import { runProcess } from '../process'
import { resolveProgram } from './run/resolve-program'

const REAL_NAME = { node: /^node$/, bash: /^bash$/, python3: /^python3(?:\.\d+)?$/ }
const VERSION = { node: /^v\d+\.\d+\.\d+\s*$/, bash: /^GNU bash, version \d/, python3: /^Python 3\.\d/ }
/** The programs accepted as `sh`. Not all of them can print their version. */
const SYSTEM_SHELLS = ['/bin/sh', '/usr/bin/sh', '/bin/dash', '/usr/bin/dash', '/bin/bash']
const PROBE_MS = 5_000

/**
 * The version checks, by the program file's path, size and time of change. A check that could not finish is repeated.
 */
const versionChecks = new Map<string, Promise<boolean>>()

/** Whether the program at this real path is the given interpreter. */
export const isInterpreter = async (
  kind: InterpreterKind,
  program: string,
  { PATH = '' }: NodeJS.ProcessEnv = process.env,
): Promise<boolean> => {
  if (kind === 'sh') return SYSTEM_SHELLS.includes(program)
  if (!REAL_NAME[kind].test(path.basename(program))) return false
  try {
    // This check runs before the person is asked. So start only the interpreter that PATH names, never a file that an
    // agent could have put there.
    const own = resolveProgram(kind, path.dirname(program), { PATH })
    if (!own || realpathSync(own) !== program) return false
    const { size, ctimeMs } = statSync(program)
    const state = JSON.stringify([kind, program, size, ctimeMs])
    const matches = versionChecks.get(state) ?? checkVersion(program, VERSION[kind], PATH)
    versionChecks.set(state, matches)
    return await matches.catch(() => versionChecks.delete(state) && false)
  } catch {
    return false
  }
}

const checkVersion = async (program: string, version: RegExp, PATH: string): Promise<boolean> => {
  const options = { env: { PATH }, timeout: PROBE_MS, killSignal: 'SIGKILL' } as const
  const { code, stdout, stderr } = await runProcess(program, ['--version'], options)
  if (code === null) throw new Error('The program was ended before it told its version.')
  const [line = ''] = (stdout + stderr).trim().split(/\r?\n/)
  return code === 0 && version.test(line)
}
