import path from 'node:path'
import type { ModInfo, ModSource } from '@pelmoria/contract'
import { entryStatus, linkOnTheWay } from '../core'
import { entriesOf } from './entries-of'
import { invalidMod, MOD_FOLDER, type ModContext, readMod } from './read-mod'
import { MODS_COPY } from './texts'

const MODS_DIR = '.pelmoria/mods'
const MODS_PER_ROOT = 20

export const modsDir = (base: string): string => path.join(base, MODS_DIR)

/** The mods folders, the project's first. Leaves out those with a symbolic link in their path. */
const modRoots = ({ cwd, home }: ModContext, only?: string) =>
  [
    { source: 'project' as const, base: cwd, dir: modsDir(cwd) },
    { source: 'personal' as const, base: home, dir: modsDir(home) },
  ].filter(({ source, base, dir }) => (only ?? source) === source && !linkOnTheWay(base, dir))

export const listMods = (context: ModContext, only?: ModSource): ModInfo[] => {
  const mods = modRoots(context, only).flatMap(({ source, dir }) =>
    entriesOf(dir)
      .map(({ name }) => name)
      .filter((name) => !name.startsWith('.'))
      .sort()
      .slice(0, MODS_PER_ROOT)
      .map((folder) => readMod(context, source, dir, folder)),
  )
  // If two mods have the same command name, the first one gets it.
  return mods.map((mod) => {
    const name = mod.command?.name
    const taken = name && mods.find(({ command }) => command?.name === name) !== mod
    return taken ? invalidMod(mod, MODS_COPY.commandTaken(name)) : mod
  })
}

export const findMod = (context: ModContext, id: string): ModInfo | undefined => {
  const [, source = '', folder = ''] = /^(\w+):(.*)$/.exec(id) ?? []
  const [root] = modRoots(context, source)
  if (!root || !MOD_FOLDER.test(folder) || !entryStatus(path.join(root.dir, folder))) return undefined
  const mod = readMod(context, root.source, root.dir, folder)
  // If an earlier mod has the same command name, this one is invalid. Only the full list shows that.
  return (mod.command && listMods(context).find((listed) => listed.id === id)) ?? mod
}
