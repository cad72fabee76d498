import { mkdirSync } from 'node:fs'
import { isAtLeast } from '../versions'
import type { KitOptions } from './kit'

/**
 * From this version on the program can ignore the parts of a folder's settings that run something, and use the rest.
 */
const RESTRICTS_CLI = '2.1.323'

/** Turns off "core.fsmonitor": git runs the program that a repository's own configuration names there. */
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
 * Options that prevent a folder's settings from running anything. An older version of Claude reads the settings of an
 * empty folder instead, and so also lacks the project's skills.
 */
export const restrictFolder = (
  options: KitOptions,
  version: string | null | undefined,
  emptyFolder: string,
): KitOptions => {
  const restricted = { ...options, env: withoutMonitor(options.env ?? process.env) }
  if (isAtLeast(version, RESTRICTS_CLI))
    return { ...restricted, extraArgs: { 'ignore-persisted-trust': null } }
  mkdirSync(emptyFolder, { recursive: true })
  return { ...restricted, projectConfigRoot: emptyFolder }
}
