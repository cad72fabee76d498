import type { ModCommand, ModInfo, ModPlace } from '@pelmoria/contract'

const MAX_SHOWN: Partial<Record<ModPlace, number>> = { band: 2, chip: 3 }

export const placeOf = (mod: ModInfo): ModPlace => mod.place ?? 'tab'

/** The mods that are on and belong to a place, up to its limit. */
export const placed = (mods: readonly ModInfo[], place: ModPlace): ModInfo[] =>
  mods.filter((mod) => mod.state === 'on' && placeOf(mod) === place).slice(0, MAX_SHOWN[place])

export const modCommands = (mods: readonly ModInfo[]): (ModCommand & { label: string })[] =>
  placed(mods, 'command').flatMap(({ command, name }) => (command ? { ...command, label: name } : []))
