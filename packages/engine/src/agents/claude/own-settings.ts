import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { fields } from '@pelmoria/contract'
import { readJson } from '../../core'
import type { Environment } from '../search-path'

/** The program's own value where the person has not set one. */
const DEFAULT_DAYS = 30
/** Where the settings cannot be read, the person may have set any number. */
const UNKNOWN_DAYS = 36_500

/** The folder in which the program finds the person's own settings, skills and commands. */
export const ownFolder = ({ CLAUDE_CONFIG_DIR }: Environment): string =>
  CLAUDE_CONFIG_DIR?.trim() || join(homedir(), '.claude')

/** How many days the program keeps its records of conversations, by the person's own settings. */
export const transcriptDays = (configDir: string): number => {
  const file = join(configDir, 'settings.json')
  const settings = readJson(file)
  if (settings === undefined && existsSync(file)) return UNKNOWN_DAYS
  const { cleanupPeriodDays: days } = fields(settings)
  return Number.isInteger(days) && (days as number) >= 1 ? (days as number) : DEFAULT_DAYS
}
