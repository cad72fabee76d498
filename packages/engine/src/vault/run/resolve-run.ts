import { realpathSync } from 'node:fs'
import path from 'node:path'
import type { SecretValue } from '@pelmoria/contract'
import type { VaultStore } from '../vault-store'
import { resolveProgram } from './resolve-program'
import { runFolder } from './run-folder'
import { type RunInput, runInput } from './run-input'
import { RUN_COPY } from './texts'

/** Where a run starts, as it was found, with what the links in either path lead to. */
export interface RunPlace {
  program: string
  realProgram: string
  folder: string
  realFolder: string
}

/** What the card shows of a run, and what the tool then starts. */
export interface ResolvedRun {
  input: RunInput
  place: RunPlace
  fields: SecretValue[]
}

/** A text says why the call cannot run. */
export const resolveRun = (store: VaultStore, given: unknown, base: string): ResolvedRun | string => {
  const input = runInput(given)
  if (!input) return RUN_COPY.badRun
  const place = findPlace(input, base)
  if (typeof place === 'string') return place
  const fields = store.fieldsFor(input.env)
  return typeof fields === 'string' ? fields : { input, place, fields }
}

/** A text says what is missing. */
export const findPlace = ({ argv: [name], cwd = '.' }: RunInput, base: string): RunPlace | string => {
  const realFolder = runFolder(cwd, base)
  if (!realFolder) return RUN_COPY.noFolder(cwd)
  const program = resolveProgram(name, realFolder)
  if (!program) return RUN_COPY.noProgram(name)
  return { program, realProgram: realpathSync(program), folder: path.resolve(base, cwd), realFolder }
}
