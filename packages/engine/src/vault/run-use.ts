import { existsSync, realpathSync, statSync } from 'node:fs'
import path from 'node:path'
import { type RunShape, type RunUse, runShape } from '@pelmoria/contract'
import { checkoutOf, fileSha256 } from '../core'
import { isInterpreter } from './interpreter'
import { resolveProgram } from './run/resolve-program'
import { runFolder } from './run/run-folder'
import { type RunInput, runInput } from './run/run-input'
import { RUN_GRANT_COPY } from './texts'

type Derived = { use: RunUse } | { why: string }

const NO_SCRIPT = { why: RUN_GRANT_COPY.noScript }

/** The exact run that a grant could cover, or the reason why this run always asks. Never rejects. */
export const runUseFor = async (input: unknown, base: string): Promise<Derived> => {
  const run = runInput(input)
  if (!run) return NO_SCRIPT
  const shape = runShape(run.argv)
  return 'why' in shape ? shape : pinFiles(run, shape, base).catch(() => NO_SCRIPT)
}

/** The run with the hashes of its script and interpreter, so that a grant holds only for these very files. */
const pinFiles = async (run: RunInput, shape: RunShape, base: string): Promise<Derived> => {
  const cwd = runFolder(run.cwd, base)
  const program = cwd && resolveProgram(run.argv[0] ?? '', cwd)
  if (!cwd || !program) return NO_SCRIPT
  const interpreter = realpathSync(program)
  const script = realpathSync(path.resolve(cwd, shape.script))
  if (!statSync(script).isFile()) return NO_SCRIPT
  if (!(await isInterpreter(shape.interp, interpreter)))
    return { why: RUN_GRANT_COPY.notInterpreter(interpreter) }
  // A granted run starts the interpreter by its real path. Python would then not find the packages of its virtual
  // environment.
  if (shape.interp === 'python3' && existsSync(path.join(path.dirname(program), '../pyvenv.cfg')))
    return { why: RUN_GRANT_COPY.notInterpreter(program) }
  // A link may have a script's name while its target has another one.
  if ('why' in runShape([shape.interp, path.basename(script)])) return NO_SCRIPT
  if (checkoutOf(path.dirname(script))) return { why: RUN_GRANT_COPY.inRepo }

  const [sha256, interpreterSha256] = await Promise.all([fileSha256(script), fileSha256(interpreter)])
  const at = { kind: 'path', script, cwd } as const
  return {
    use: {
      kind: 'run',
      interpreter,
      sha256,
      interpreterSha256,
      args: shape.args,
      env: [...run.env].sort(),
      at,
    },
  }
}
