import { homedir } from 'node:os'
import path from 'node:path'
import { fields, parseJson } from '@pelmoria/contract'
import { realPath } from '../agents'
import { checkoutOf, foldersUp, sha256 } from '../core'
import { mainRootOf } from '../tool-servers'
import { type Act, actLine } from './act-line'
import { gitActs } from './git-acts'
import { skillActs } from './skill-acts'
import { textOf } from './text-of'
import { TRUST_COPY } from './texts'

/**
 * What a folder's settings make the Claude program do without asking: one line per action, and a hash of all of them.
 */
export interface ActingSettings {
  lines: string[]
  digest: string
}

/**
 * Settings that run, delete and send nothing. Tool permissions are among them, because this application asks before a
 * tool runs anyway. The commands for a status line only run in a terminal. A project's "cleanupPeriodDays" has no
 * effect, since the person's own overrides it.
 */
const HARMLESS = new Set([
  ...['$schema', 'permissions', 'model', 'fallbackModel', 'effortLevel', 'alwaysThinkingEnabled', 'language'],
  ...['outputStyle', 'attribution', 'includeCoAuthoredBy', 'includeGitInstructions', 'respectGitignore'],
  ...['claudeMdExcludes', 'statusLine', 'fileSuggestion', 'cleanupPeriodDays'],
  ...['enableAllProjectMcpServers', 'enabledMcpjsonServers', 'disabledMcpjsonServers'],
])

/** Accepts a single value in place of a list, as another version of the Claude program may do. */
const listOf = (value: unknown): unknown[] => [value ?? []].flat()

const hookActs = (hooks: unknown): Act[] =>
  Object.entries(fields(hooks)).flatMap(([event, groups]) =>
    listOf(groups).flatMap((group) => {
      const { matcher, hooks } = fields(group)
      const when = matcher ? `${event} ${matcher}` : event
      return listOf(hooks).map((hook): Act => [TRUST_COPY.hook(when), hook])
    }),
  )

const settingActs = (settings: unknown): Act[] =>
  Object.entries(fields(settings)).flatMap(([key, value]): Act[] => {
    if (HARMLESS.has(key)) return []
    const entries = Object.entries(fields(value))
    if (key === 'hooks') return hookActs(value)
    if (key === 'env') return entries.map(([name, one]) => [TRUST_COPY.variable(name), one])
    if (key === 'enabledPlugins') {
      return entries.flatMap(([name, on]): Act[] => (on === false ? [] : [[TRUST_COPY.plugin, name]]))
    }
    return [[key, value]]
  })

const serverActs = (config: unknown): Act[] =>
  Object.entries(fields(fields(config).mcpServers)).map(([name, server]) => [TRUST_COPY.server(name), server])

/** Scheduled jobs. When a job is due, the Claude program gives it to any agent that works in the folder. */
const jobActs = (jobs: unknown): Act[] =>
  listOf(fields(jobs).tasks).map((job) => [TRUST_COPY.job(String(fields(job).cron)), fields(job).prompt])

/**
 * Reads what a settings file does. If the file is not valid JSON, its whole text is shown, since another version of the
 * Claude program may still accept it.
 */
const actsIn = async (file: string, read: (json: unknown) => Act[]): Promise<Act[]> => {
  const text = await textOf(file)
  const json = parseJson(text)
  return text.trim() && json === undefined ? [[TRUST_COPY.unreadable(path.basename(file)), text]] : read(json)
}

/**
 * Reads what the settings of a folder would make the Claude program do without asking. Null if nothing. Settings in the
 * home folder are the person's own and not included.
 */
export const actingSettings = async (
  folder: string,
  home = realPath(homedir()),
): Promise<ActingSettings | null> => {
  const cwd = path.resolve(folder)
  const checkout = checkoutOf(cwd)
  // The program reads some settings of a linked work tree from its main checkout.
  const main = checkout && mainRootOf(checkout)
  const withoutHome = (places: (string | undefined)[]) =>
    [...new Set(places)].filter((place) => place !== undefined && place !== home) as string[]
  const ownFiles = (...names: string[]) =>
    withoutHome([cwd]).map((place) => path.join(place, '.claude', ...names))
  const foldersAbove = withoutHome(foldersUp(cwd))

  const acts = await Promise.all([
    ...ownFiles('settings.json').map((file) => actsIn(file, settingActs)),
    ...withoutHome([cwd, checkout, main]).map((place) =>
      actsIn(path.join(place, '.claude', 'settings.local.json'), settingActs),
    ),
    ...ownFiles('scheduled_tasks.json').map((file) => actsIn(file, jobActs)),
    ...foldersAbove.map((place) => actsIn(path.join(place, '.mcp.json'), serverActs)),
    ...withoutHome([...foldersAbove, main]).map((place) => skillActs(path.join(place, '.claude'))),
    ...(checkout ? [gitActs(checkout)] : []),
  ])
  // If a work tree lies within the main checkout, the same settings are found twice.
  const all = [...new Map(acts.flat().map((act) => [JSON.stringify(act), act])).values()]
  if (all.length === 0) return null
  return { lines: all.map(actLine), digest: sha256(JSON.stringify(all)) }
}
