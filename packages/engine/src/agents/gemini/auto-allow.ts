/*
 * Searches the Gemini settings and policies for anything that lets a normally asking tool run
 * unasked, and turns the first finding into a refusal. The settings files come first, because they
 * also name further policy places; these are then read together with the standard folders.
 * Settings or policies that cannot be read count as a finding, while a policy place that does not
 * exist is passed over.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { fields, texts } from '@pelmoria/contract'
import type { GateRefusal } from '../launch'
import { type Environment, pathRules } from '../search-path'
import { GEMINI_DEFAULT_ALLOWED_TOOLS } from './default-tools'
import { policyAllowsUnasked } from './policy-text'
import { geminiFolder, geminiSettingsPaths, isMissing, readSettings, systemDir } from './settings-files'
import { ACP_SETTINGS_COPY } from './texts'

/**
 * An error text if the program's settings or policies allow file changes or commands without asking, or cannot be read;
 * otherwise null.
 */
export const geminiAutoAllow = (
  env: Environment,
  folder: string,
  platform = process.platform,
): string | null => {
  const adminPolicies: string[] = []
  const policies: string[] = []
  for (const file of Object.values(geminiSettingsPaths(env, folder, platform))) {
    const settings = readSettings(file)
    if (settings === 'unreadable') return ACP_SETTINGS_COPY.unreadable(file)
    if (!settings) continue
    const tools = fields(settings.tools)
    const key = ['allowed', 'core'].find((name) => allowsUnasked(tools[name]))
    if (key) return ACP_SETTINGS_COPY.autoAllow(file, `tools.${key}`)
    adminPolicies.push(...texts(settings.adminPolicyPaths))
    policies.push(...texts(settings.policyPaths))
  }

  // These hide the imported `join`, so the places follow the path rules of the given platform.
  const { join, resolve } = pathRules(platform)
  const places = [
    join(systemDir(platform), 'policies'),
    join(folder, '.gemini', 'policies'),
    ...adminPolicies,
    join(geminiFolder(env, platform), 'policies'),
    ...policies,
  ]
  // A relative entry counts from the project folder, wherever the engine itself was started.
  for (const place of places.map((place) => resolve(folder, place))) {
    const files = policyFiles(place)
    if (files === 'unreadable') return ACP_SETTINGS_COPY.unreadable(place)
    const allowing = files.find(({ text }) => policyAllowsUnasked(text))
    if (allowing) return ACP_SETTINGS_COPY.autoAllow(allowing.path, ACP_SETTINGS_COPY.policyRule)
  }
  return null
}

export const autoAllowRefusal = (
  env: Environment,
  folder: string,
  platform = process.platform,
): GateRefusal | null => {
  const note = geminiAutoAllow(env, folder, platform)
  return note === null ? null : { state: 'missing', note }
}

/** Whether a list of allowed tools contains one that would normally ask. An entry may be "tool(arguments)". */
const allowsUnasked = (list: unknown): boolean => {
  // A missing list allows nothing extra. A value of another type, such as a plain string, cannot
  // be checked entry by entry and therefore counts as allowing.
  if (list === undefined || list === null) return false
  if (!Array.isArray(list)) return true
  // Arguments are cut off before the lookup: "run_shell_command(git status)" is looked up as
  // "run_shell_command". An entry in another form is compared as it stands.
  return list.some(
    (entry) =>
      typeof entry !== 'string' ||
      !GEMINI_DEFAULT_ALLOWED_TOOLS.includes(entry.replace(/^([\w-]+)\(.*\)$/s, '$1')),
  )
}

/** The policies in a file or folder. */
const policyFiles = (place: string): { path: string; text: string }[] | 'unreadable' => {
  try {
    return filesOf(place)
      .filter((path) => path.endsWith('.toml'))
      .map((path) => ({ path, text: readFileSync(path, 'utf8') }))
  } catch (error) {
    // One failed read spoils the whole place, since the policy left out might be the one that
    // allows something.
    return isMissing(error) ? [] : 'unreadable'
  }
}

const filesOf = (place: string): string[] => {
  // Throws if the place does not exist; `policyFiles` catches that.
  const found = statSync(place)
  if (!found.isDirectory()) return found.isFile() ? [place] : []
  return readdirSync(place, { withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ name }) => join(place, name))
}
