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

/** What a folder's settings do by themselves: a line for each thing, and a digest that changes with any of them. */
export interface ActingSettings {
  lines: string[]
  digest: string
}

/**
 * What runs nothing, deletes nothing and sends nothing elsewhere. So do rules for tools, since this app asks before them,
 * and the commands for a status line, which the program only runs in a terminal.
 */
const HARMLESS = new Set([
  ...['$schema', 'permissions', 'model', 'fallbackModel', 'effortLevel', 'alwaysThinkingEnabled', 'language'],
  ...['outputStyle', 'attribution', 'includeCoAuthoredBy', 'includeGitInstructions', 'respectGitignore'],
  ...['claudeMdExcludes', 'statusLine', 'fileSuggestion'],
  ...['enableAllProjectMcpServers', 'enabledMcpjsonServers', 'disabledMcpjsonServers'],
])

/** A single thing counts as a list of one: another version of the program may take it for one. */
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

/** Jobs that an agent has planned for later are given to whichever agent works there at that time. */
const jobActs = (jobs: unknown): Act[] =>
  listOf(fields(jobs).tasks).map((job) => [TRUST_COPY.job(String(fields(job).cron)), fields(job).prompt])

/** A file that does not parse here may still say something to the program. */
const actsIn = async (file: string, read: (json: unknown) => Act[]): Promise<Act[]> => {
  const text = await textOf(file)
  const json = parseJson(text)
  return text.trim() && json === undefined ? [[TRUST_COPY.unreadable(path.basename(file)), text]] : read(json)
}

/**
 * Reads what the Claude program would take from the settings that come with a folder; null when they do nothing by
 * themselves. The home folder's own are the person's.
 */
export const actingSettings = async (
  folder: string,
  home = realPath(homedir()),
): Promise<ActingSettings | null> => {
  const cwd = path.resolve(folder)
  const checkout = checkoutOf(cwd)
  // The program takes some of a linked work tree's settings from the main checkout.
  const main = checkout && mainRootOf(checkout)
  const notHome = (places: (string | undefined)[]) =>
    [...new Set(places)].filter((place) => place !== undefined && place !== home) as string[]
  const own = (...names: string[]) => notHome([cwd]).map((place) => path.join(place, '.claude', ...names))
  const up = notHome(foldersUp(cwd))

  const acts = await Promise.all([
    ...own('settings.json').map((file) => actsIn(file, settingActs)),
    ...notHome([cwd, checkout, main]).map((place) =>
      actsIn(path.join(place, '.claude', 'settings.local.json'), settingActs),
    ),
    ...own('scheduled_tasks.json').map((file) => actsIn(file, jobActs)),
    ...up.map((place) => actsIn(path.join(place, '.mcp.json'), serverActs)),
    ...notHome([...up, main]).map((place) => skillActs(path.join(place, '.claude'))),
    ...(checkout ? [gitActs(checkout)] : []),
  ])
  // A work tree inside the main checkout has many of them twice.
  const all = [...new Map(acts.flat().map((act) => [JSON.stringify(act), act])).values()]
  if (all.length === 0) return null
  return { lines: all.map(actLine), digest: sha256(JSON.stringify(all)) }
}
