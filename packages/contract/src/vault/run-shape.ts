import { RUN_SHAPE_COPY } from './texts'

/** The interpreters whose runs can be allowed permanently, with the file extensions of their scripts. */
const RUN_INTERPRETERS = {
  node: ['.mjs', '.js', '.cjs'],
  bash: ['.sh'],
  sh: ['.sh'],
  python3: ['.py'],
} as const

export type InterpreterKind = keyof typeof RUN_INTERPRETERS

const RUN_ARG = /^[A-Za-z0-9@._/:=+,-]{1,200}$/
const RUN_OPT = /^--?[a-z][a-z0-9-]*$/

export interface RunShape {
  interp: InterpreterKind
  script: string
  args: string[]
}

const isInterpreterKind = (name: string): name is InterpreterKind => Object.hasOwn(RUN_INTERPRETERS, name)

/** The parts of a command if it can be allowed permanently, otherwise why each run needs an approval. */
export const runShape = (argv: readonly string[]): RunShape | { why: string } => {
  const [program = '', script, ...args] = argv
  const interp = program.startsWith('/') ? program.slice(program.lastIndexOf('/') + 1) : program
  if (!isInterpreterKind(interp)) return { why: RUN_SHAPE_COPY.notInterpreter(program) }

  if (script === undefined) return { why: RUN_SHAPE_COPY.noScript }
  if (script.startsWith('-')) return { why: RUN_SHAPE_COPY.option }
  if (!RUN_ARG.test(script) || script.split('/').includes('..')) return { why: RUN_SHAPE_COPY.arg(2) }
  const extensions = RUN_INTERPRETERS[interp]
  if (!extensions.some((extension) => script.endsWith(extension) && script !== extension)) {
    return { why: RUN_SHAPE_COPY.extension(interp, extensions) }
  }

  const wrong = args.findIndex((arg) => !RUN_ARG.test(arg) || (arg.startsWith('-') && !RUN_OPT.test(arg)))
  return wrong < 0 ? { interp, script, args } : { why: RUN_SHAPE_COPY.arg(wrong + 3) }
}
