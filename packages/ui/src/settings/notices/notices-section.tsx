/*
 * Lets the user choose what raises a notification on this PC. The settings come from the shell and
 * not from the engine: `load` reads them into `stored`, `useSetting` turns that into `shown`, and
 * each switch writes its own kind and stores the settings that come back.
 */
import { NOTICE_KINDS, type NoticeSettings } from '@pelmoria/contract'
import { useCallback, useEffect, useState } from 'react'
import { BellIcon, Notice } from '../../kit'
import { Rows, Section, SwitchRow } from '../parts'
import { atPc, type SectionProps, type SettingsSection } from '../settings-section'
import { useSetting } from '../use-setting'
import { NOTICES_COPY } from './texts'

/** How this PC notifies the person while they are not looking at the window. */
const NoticesSection = ({ shell }: SectionProps) => {
  const notices = shell?.notices
  const [stored, setStored] = useState<NoticeSettings>()
  // If this fails, the settings that were loaded before stay.
  const load = useCallback(async () => notices?.settings().then(setStored, () => {}), [notices])
  useEffect(() => void load(), [load])
  // `shown` also decides which switches exist: 'popup' is offered only if the settings contain
  // that key, even with the value false.
  const { shown, change } = useSetting(stored, load)
  // Has to stay below the hooks, which must run on each render. Nothing is drawn without a shell
  // or before the settings have been loaded.
  if (!notices || !shown) return null

  return (
    <Section id={noticesSection.id} title={NOTICES_COPY.title} lead={NOTICES_COPY.note}>
      {shown.blocked && (
        <Notice tone="failed" role="status">
          {NOTICES_COPY.blocked}
        </Notice>
      )}
      <Rows>
        {NOTICE_KINDS.filter((kind) => kind !== 'popup' || kind in shown).map((kind) => (
          <SwitchRow
            key={kind}
            label={NOTICES_COPY[kind]}
            note={NOTICES_COPY[`${kind}Note`]}
            on={shown[kind] === true}
            onChange={(on) => change({ [kind]: on }, () => notices.set(kind, on).then(setStored))}
          />
        ))}
      </Rows>
    </Section>
  )
}

export const noticesSection: SettingsSection = {
  id: 'notices',
  link: { label: NOTICES_COPY.title, icon: BellIcon },
  isShown: atPc,
  body: NoticesSection,
}
