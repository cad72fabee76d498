/*
 * Keeps two on/off switches in the engine's settings and reads the transcript lifetime from the
 * person's own Claude settings file. Other parts get the switches as functions, so a change counts
 * from the next look without a restart.
 */
import path from 'node:path'
import type { ConversationSettingMethods } from '@pelmoria/contract'
import { fields } from '../agents'
import { type Handlers, readJson } from '../core'
import type { EngineCore } from './engine-core'
import type { EngineWorld } from './engine-world'

const AUTO_HIDE = 'sessions.autoHide'
const HANDOFF_AUTO = 'handoff.auto'
const TRANSCRIPT_DAYS = 30

interface ConversationSettingsDeps {
  core: Pick<EngineCore, 'settings'>
  world: Pick<EngineWorld, 'userConfigDir'>
}

/** What conversations do by themselves, which the person may switch off. */
export const conversationSettings = ({ core: { settings }, world }: ConversationSettingsDeps) => {
  // Only `off` is ever stored by `set`; a missing key means on, which makes on the default.
  const isOn = (key: string): boolean => settings.get(key) !== 'off'
  // True removes the key, undefined leaves it alone, and false stores `off`, so a caller may send
  // just one of the two switches.
  const set = (key: string, on: unknown): void => {
    if (on) settings.delete(key)
    else if (on !== undefined) settings.set(key, 'off')
  }
  // Only whole numbers from 1 up count: 45 stays 45, while 0, 2.5, the text "45" or a missing
  // value give 30.
  const transcriptDays = (): number => {
    const { cleanupPeriodDays: days } = fields(readJson(path.join(world.userConfigDir, 'settings.json')))
    return Number.isInteger(days) && (days as number) >= 1 ? (days as number) : TRANSCRIPT_DAYS
  }
  const all = () => ({
    autoHide: isOn(AUTO_HIDE),
    handoffAuto: isOn(HANDOFF_AUTO),
    transcriptDays: transcriptDays(),
  })
  const methods: Handlers<ConversationSettingMethods> = {
    'sessions.settings': all,
    'sessions.setSettings': ({ autoHide, handoffAuto }) => {
      set(AUTO_HIDE, autoHide)
      set(HANDOFF_AUTO, handoffAuto)
      return all()
    },
  }
  return { autoHide: () => isOn(AUTO_HIDE), handoffAuto: () => isOn(HANDOFF_AUTO), methods }
}
