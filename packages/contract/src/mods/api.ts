import type { ModData, ModGroup, ModInfo } from './mod'

export interface ModSettings {
  allOff: boolean
  groups: ModGroup[]
}

/** The folder of a conversation or of a project; a null `projectId` is the assistant's folder. */
export type ModFolder = { sessionKey?: string; projectId?: string | null }

export interface ModMethods {
  'mods.list': (p: { sessionKey: string }) => { mods: ModInfo[]; allOff: boolean }
  /** With `on: true`, pass the fields that the person was shown. The call fails if the mod has changed since. */
  'mods.trust': (
    p: ModFolder & { id: string; on: boolean } & Partial<Pick<ModInfo, 'data' | 'file' | 'hash'>>,
  ) => { mods: ModInfo[] }
  'mods.data': (p: { sessionKey: string; id: string }) => { data: ModData }
  'mods.settings': (p: object) => ModSettings
  'mods.setAllOff': (p: { allOff: boolean }) => ModSettings
}

export interface ModEvents {
  /** The conversation's mods, their approvals, or a file that a mod reads may have changed. */
  'mods.changed': { sessionKey: string }
}
