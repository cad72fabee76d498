/*
 * Draws the settings card for long and abandoned conversations, with one switch for automatic
 * handoff and one for automatic hiding. The engine's answer goes through `useSetting`, which lays
 * unsaved wishes over it, and the switches show the merged result. A flipped switch is sent back
 * to the engine and followed by a reload.
 */
import type { MethodParams } from '@pelmoria/contract'
import { useAnswer } from '../../client/use-answer'
import { MessageIcon, Notice } from '../../kit'
import { Footnote, Rows, Section, SwitchRow } from '../parts'
import { atPc, type SectionProps, type SettingsSection } from '../settings-section'
import { useSetting } from '../use-setting'
import { SESSIONS_UI } from './texts'

/** What the application does automatically with long conversations and with abandoned ones. */
const SessionsSection = ({ client }: SectionProps) => {
  // No event filter is passed here; `useSetting` calls `reload` after each change.
  const { answer, reload } = useAnswer(client, 'sessions.settings', {})
  const { shown, failed, change } = useSetting(answer, reload)
  // `shown` is undefined until there is an answer, so no switch appears with a guessed position.
  if (!shown) return null

  // One partial object is both shown and sent, so flipping a switch sends its own field and leaves
  // the other alone.
  const set = (wish: MethodParams<'sessions.setSettings'>) =>
    change(wish, () => client.call('sessions.setSettings', wish))
  return (
    <Section id={sessionsSection.id} title={SESSIONS_UI.title} lead={SESSIONS_UI.lead}>
      <Rows>
        <SwitchRow
          label={SESSIONS_UI.handoff}
          note={SESSIONS_UI.handoffNote}
          on={shown.handoffAuto}
          onChange={(handoffAuto) => set({ handoffAuto })}
        />
        <SwitchRow
          label={SESSIONS_UI.hide}
          note={SESSIONS_UI.hideNote}
          on={shown.autoHide}
          onChange={(autoHide) => set({ autoHide })}
        />
      </Rows>
      {failed && <Notice tone="failed">{SESSIONS_UI.failed}</Notice>}
      <Footnote>
        {SESSIONS_UI.records(shown.transcriptDays)} {SESSIONS_UI.recordsHow}
      </Footnote>
    </Section>
  )
}

export const sessionsSection: SettingsSection = {
  id: 'sessions',
  link: { label: SESSIONS_UI.title, icon: MessageIcon },
  isShown: atPc,
  body: SessionsSection,
}
