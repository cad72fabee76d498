import path from 'node:path'
import { type ConversationSettingMethods, fields } from '@pelmoria/contract'
import { type Handlers, readJson, type Settings } from '../../core'

const AUTO_HIDE = 'sessions.autoHide'
const HANDOFF_AUTO = 'handoff.auto'
const TRANSCRIPT_DAYS = 30

/** The person's settings for what conversations do automatically. */
export const conversationSettings = (settings: Settings, userConfigDir: string) => {
  const autoHide = (): boolean => settings.get(AUTO_HIDE) !== 'off'
  const handoffAuto = (): boolean => settings.get(HANDOFF_AUTO) !== 'off'
  /** Stores only "off", since a missing setting means "on". */
  const set = (key: string, on: unknown): void => {
    if (on) settings.delete(key)
    else if (on !== undefined) settings.set(key, 'off')
  }
  /** How many days the agent program keeps its records of conversations. */
  const transcriptDays = (): number => {
    const { cleanupPeriodDays: days } = fields(readJson(path.join(userConfigDir, 'settings.json')))
    return Number.isInteger(days) && (days as number) >= 1 ? (days as number) : TRANSCRIPT_DAYS
  }
  const all = () => ({
    autoHide: autoHide(),
    handoffAuto: handoffAuto(),
    transcriptDays: transcriptDays(),
  })
  const methods: Handlers<ConversationSettingMethods> = {
    'sessions.settings': all,
    'sessions.setSettings': (changes) => {
      set(AUTO_HIDE, changes.autoHide)
      set(HANDOFF_AUTO, changes.handoffAuto)
      return all()
    },
  }
  return { autoHide, handoffAuto, methods }
}
