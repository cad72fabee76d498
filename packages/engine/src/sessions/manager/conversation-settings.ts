/*
 * Keeps two on/off switches in the settings store, both on unless "off" is stored, and offers them
 * as reader functions and as request handlers. A change is answered with the full state, read back
 * after the writes.
 */
import type { ConversationSettingMethods } from '@pelmoria/contract'
import { transcriptDays } from '../../agents'
import type { Handlers, Settings } from '../../core'

const AUTO_HIDE = 'sessions.autoHide'
const HANDOFF_AUTO = 'handoff.auto'

/** The person's settings for what conversations do automatically. */
export const conversationSettings = (settings: Settings, userConfigDir: string) => {
  const autoHide = (): boolean => settings.get(AUTO_HIDE) !== 'off'
  const handoffAuto = (): boolean => settings.get(HANDOFF_AUTO) !== 'off'
  /** Stores only "off", since a missing setting means "on". */
  const set = (key: string, on: unknown): void => {
    // `undefined` leaves the stored value alone, so a change may name just one switch. Other falsy
    // values, such as null, store "off".
    if (on) settings.delete(key)
    else if (on !== undefined) settings.set(key, 'off')
  }
  const all = () => ({
    autoHide: autoHide(),
    handoffAuto: handoffAuto(),
    transcriptDays: transcriptDays(userConfigDir),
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
