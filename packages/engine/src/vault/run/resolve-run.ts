import { realpathSync } from 'node:fs'
import path from 'node:path'
import type { SecretValue } from '@pelmoria/contract'
import type { VaultStore } from '../vault-store'
import { resolveProgram } from './resolve-program'
import { runFolder } from './run-folder'
import { type RunInput, runInput } from './run-input'
import { RUN_COPY } from './texts'

/** The program and folder of a run, as found and with all links resolved. */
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

/** Returns a text with the reason if the call cannot run. */
export const resolveRun = (store: VaultStore, given: unknown, base: string): ResolvedRun | string => {
  const input = runInput(given)
  if (!input) return RUN_COPY.badRun
  const place = findPlace(input, base)
  if (typeof place === 'string') return place
  const fields = store.fieldsFor(input.env)
  return typeof fields === 'string' ? fields : { input, place, fields }
}

/** Returns an error text if the program or folder is missing. */
export const findPlace = ({ argv: [name], cwd = '.' }: RunInput, base: string): RunPlace | string => {
  const realFolder = runFolder(cwd, base)
  if (!realFolder) return RUN_COPY.noFolder(cwd)
  const program = resolveProgram(name, realFolder)
  if (!program) return RUN_COPY.noProgram(name)
  return { program, realProgram: realpathSync(program), folder: path.resolve(base, cwd), realFolder }
}
