import path from 'node:path'
import { APP_IDS, fields, isRecord } from '@pelmoria/contract'
import * as diskHygiene from './built-in/disk-hygiene'
import * as harnessEvolve from './built-in/harness-evolve'
import * as taxReminders from './built-in/tax-reminders'
import type { CheckDefinition } from './check-definition'
import { parseCron } from './cron'
import { REGISTRY_COPY } from './texts'

/**
 * The built-in checks by file. To add one, write `built-in/ID.ts` with `export default defineCheck({ id: 'ID', … })`,
 * import it with `import * as`, and list it here. The module is loaded at every start, so its `run` should import the
 * actual work.
 */
const MODULES: Record<string, unknown> = {
  './built-in/disk-hygiene.ts': diskHygiene,
  './built-in/harness-evolve.ts': harnessEvolve,
  './built-in/tax-reminders.ts': taxReminders,
}

interface Registry {
  /** Sorted by id. */
  checks: CheckDefinition[]
  /** One line for each invalid module. Such a module is left out. */
  errors: string[]
}

const isFilled = (value: unknown) => typeof value === 'string' && value.trim() !== ''

/** The reason why a module's default export is not a valid check, or null. */
const problem = (name: string, definition: unknown): string | null => {
  if (!isRecord(definition)) return REGISTRY_COPY.noExport
  const { id, title, schedule, prompt, run, app } = definition
  if (id !== name) return REGISTRY_COPY.wrongId(String(id))
  if (!isFilled(title)) return REGISTRY_COPY.noTitle
  if (typeof schedule !== 'string' || !parseCron(schedule)) return REGISTRY_COPY.badSchedule(String(schedule))
  if (isFilled(prompt) === (typeof run === 'function')) return REGISTRY_COPY.promptOrRun
  if (app !== undefined && !APP_IDS.some((known) => known === app)) return REGISTRY_COPY.unknownApp(APP_IDS)
  return null
}

export const registryFrom = (modules: Record<string, unknown>): Registry => {
  const checks: CheckDefinition[] = []
  const errors: string[] = []
  for (const [file, module] of Object.entries(modules)) {
    const { name } = path.posix.parse(file)
    const definition = fields(module).default
    const reason = problem(name, definition)
    if (reason) errors.push(`${name}: ${reason}`)
    else checks.push(definition as CheckDefinition)
  }
  return { checks: checks.sort((a, b) => a.id.localeCompare(b.id)), errors }
}

export const loadChecks = (): Registry => registryFrom(MODULES)
