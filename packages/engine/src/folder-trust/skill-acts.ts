import { readdir, realpath } from 'node:fs/promises'
import path from 'node:path'
import type { Act } from './act-line'
import { textOf } from './text-of'
import { TRUST_COPY } from './texts'

/** Limit for folders searched for commands. A symbolic link may lead out of the project, to a very large folder. */
const FOLDERS_MAX = 500

/** The YAML header. If its end is missing, the program may read the whole text as the header. */
const HEAD = /^\uFEFF?---(.*?)(?:\n---[ \t]*(?:\r?\n|$)|$)/s
/** The YAML key "hooks", or a way to write it without these letters: escapes, aliases and "? key". */
const HOOKS = /\bhooks["']?\s*:|"[^"\\]*\\[^"]*"\s*:|(?:^|[{,])\s*\*[\w-]+\s*:|^\s*\?\s/m

const namesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => [])

/** The command files in a folder and below it. Follows links. */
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

/** Skills and commands may contain hooks, which run without asking when the skill is used. */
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
