import { mkdirSync } from 'node:fs'
import { isAtLeast } from '../versions'
import type { KitOptions } from './kit'

/** The oldest program that can leave out what acts in a folder's settings, and keep the rest. */
const HOLDS_BACK_CLI = '2.1.323'

/** Git runs the file monitor that a repository names in its own configuration, unless the environment names another. */
const withoutMonitor = (env: NonNullable<KitOptions['env']>): KitOptions['env'] => {
  const count = Number(env.GIT_CONFIG_COUNT) || 0
  return {
    ...env,
    GIT_CONFIG_COUNT: String(count + 1),
    [`GIT_CONFIG_KEY_${count}`]: 'core.fsmonitor',
    [`GIT_CONFIG_VALUE_${count}`]: 'false',
  }
}

/**
 * Starts the program so that nothing in the folder's settings acts by itself. An older one reads the settings of an
 * empty folder instead, and so has none of the project's skills either.
 */
export const heldBack = (
  options: KitOptions,
  version: string | null | undefined,
  emptyFolder: string,
): KitOptions => {
  const held = { ...options, env: withoutMonitor(options.env ?? process.env) }
  if (isAtLeast(version, HOLDS_BACK_CLI)) return { ...held, extraArgs: { 'ignore-persisted-trust': null } }
  mkdirSync(emptyFolder, { recursive: true })
  return { ...held, projectConfigRoot: emptyFolder }
}
