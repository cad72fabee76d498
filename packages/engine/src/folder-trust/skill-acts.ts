import { readdir, realpath } from 'node:fs/promises'
import path from 'node:path'
import type { Act } from './act-line'
import { textOf } from './text-of'
import { TRUST_COPY } from './texts'

/** A link may lead out of the project, to a folder without end. */
const FOLDERS_MAX = 500

/** The YAML at the beginning. Without its end, the whole text may be meant. */
const HEAD = /^\uFEFF?---(.*?)(?:\n---[ \t]*(?:\r?\n|$)|$)/s
/** The key, and the ways to write it without its letters: escapes, aliases, and "? key". */
const HOOKS = /\bhooks["']?\s*:|"[^"\n]*\\[^"\n]*"\s*:|(?:^|[{,])\s*\*[\w-]+\s*:|^\s*\?\s/m

const namesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => [])

/** The commands in a folder and below it, behind links too. */
const commandsIn = async (folder: string, seen: Set<string>): Promise<string[]> => {
  const names = await namesIn(folder)
  const real = names.length > 0 && (await realpath(folder))
  if (!real || seen.has(real) || seen.size > FOLDERS_MAX) return []
  seen.add(real)
  const found: string[] = []
  for (const name of names) {
    const entry = path.join(folder, name)
    if (name.endsWith('.md')) found.push(entry)
    found.push(...(await commandsIn(entry, seen)))
  }
  return found
}

/** Skills and commands may bring hooks, which run without a question once the skill is used. */
export const skillActs = async (settings: string): Promise<Act[]> => {
  const skills = path.join(settings, 'skills')
  const commands = path.join(settings, 'commands')
  const seen = new Set<string>()
  const files = [
    ...(await namesIn(skills)).map((name) => path.join(skills, name, 'SKILL.md')),
    ...(await commandsIn(commands, seen)),
  ]
  const acts = await Promise.all(
    files.map(async (file): Promise<Act[]> => {
      const [, head = ''] = HEAD.exec(await textOf(file)) ?? []
      const at = head.search(HOOKS)
      return at < 0 ? [] : [[TRUST_COPY.skill(path.relative(settings, file)), head.slice(at)]]
    }),
  )
  return [...acts.flat(), ...(seen.size > FOLDERS_MAX ? [[TRUST_COPY.tooMany, commands] satisfies Act] : [])]
}
