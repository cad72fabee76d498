import path from 'node:path'
import { fields, MOD_DATA, type ModDataKind, type ModInfo } from '@pelmoria/contract'
import { isOneOf } from './manifest'

/** What the person decided about one mod on this PC. */
export interface ModTrust {
  on: boolean
  data: ModDataKind[]
  file?: string
  hash?: string
}

/** What an approval applies to. Only project mods have a hash: a personal mod may be edited without a new approval. */
type Covered = Pick<ModInfo, 'data' | 'file' | 'hash'>

/** The key of the approval in the settings. A project mod has one for each folder. */
export const trustKey = (cwd: string, id: string): string =>
  id.startsWith('project:') ? `mods.trust:${path.resolve(cwd)}:${id}` : `mods.trust:${id}`

export const readTrust = (stored: unknown): ModTrust | undefined => {
  const { on, data, file, hash } = fields(stored)
  if (typeof on !== 'boolean' || !Array.isArray(data)) return undefined
  return {
    on,
    data: data.filter((kind) => isOneOf(MOD_DATA, kind)),
    ...(typeof file === 'string' && { file }),
    ...(typeof hash === 'string' && { hash }),
  }
}

export const stateOf = (
  { data, file, hash }: Covered,
  trust: ModTrust | undefined,
  allOff: boolean,
): Pick<ModInfo, 'state' | 'changed'> => {
  if (allOff || trust?.on === false) return { state: 'off' }
  const fits = trust && data.every((kind) => trust.data.includes(kind)) && (!file || file === trust.file)
  if (!fits) return { state: 'ask' }
  if (hash === undefined || hash === trust.hash) return { state: 'on' }
  return trust.hash === undefined ? { state: 'ask' } : { state: 'ask', changed: true }
}

/** Whether the mod is still the one that the person saw when they switched it on. */
export const isAsShown = (
  mod: Covered,
  { data, file, hash }: Partial<Record<keyof Covered, unknown>>,
): boolean =>
  Array.isArray(data) &&
  data.length === mod.data.length &&
  mod.data.every((kind) => data.includes(kind)) &&
  (typeof file === 'string' ? file : undefined) === mod.file &&
  (mod.hash === undefined || hash === mod.hash)
