import type { SecretValue } from '@pelmoria/contract'
import type { VaultStore } from '../vault-store'
import { resolveProgram } from './resolve-program'
import { runFolder } from './run-folder'
import { type RunInput, runInput } from './run-input'
import { RUN_COPY } from './texts'

/** What the card shows of a run, and what the tool then starts. */
export interface ResolvedRun {
  input: RunInput
  folder: string
  program: string
  fields: SecretValue[]
}

/** A text says why the call cannot run. */
export const resolveRun = (store: VaultStore, given: unknown, base: string): ResolvedRun | string => {
  const input = runInput(given)
  if (!input) return RUN_COPY.badRun
  const folder = runFolder(input.cwd, base)
  if (!folder) return RUN_COPY.noFolder(input.cwd ?? '.')
  const program = resolveProgram(input.argv[0], folder)
  if (!program) return RUN_COPY.noProgram(input.argv[0])
  const fields = store.fieldsFor(input.env)
  return typeof fields === 'string' ? fields : { input, folder, program, fields }
}
