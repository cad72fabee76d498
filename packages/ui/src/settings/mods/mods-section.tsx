/*
 * Draws the mods settings from one `mods.settings` answer, which `useAnswer` ties to the
 * `mods.changed` event. `useSetting` stands between that answer and the screen, so the switch and
 * the groups both read `shown`. Each group passes its mods, the overall switch and the reload on
 * to `ModsManage`.
 */
import { useState } from 'react'
import { olderPc } from '../../client/older-pc'
import { useAnswer } from '../../client/use-answer'
import { GridIcon, Notice } from '../../kit'
import { ModsManage } from '../../mods/mods-manage'
import { Group, NoRows, Rows, Section, SwitchRow } from '../parts'
import type { SectionProps, SettingsSection } from '../settings-section'
import { useSetting } from '../use-setting'
import { MODS_SETTINGS_COPY as COPY } from './texts'

/** The mods of this PC, grouped by where they are stored, and the switch that turns all of them off. */
const ModsSection = ({ client }: SectionProps) => {
  const { answer, problem, reload } = useAnswer(
    client,
    'mods.settings',
    {},
    ({ type }) => type === 'mods.changed',
  )
  const { shown, change } = useSetting(answer, reload)
  const [refusal, setRefusal] = useState<string>()
  // One message at most is shown. An outdated PC app is recognised from the load problem and gets
  // its own text; otherwise a load problem comes before a refused switch.
  const error = olderPc({ message: problem }) ? COPY.oldPc : (problem ?? refusal)

  const setAllOff = (allOff: boolean) => {
    setRefusal(undefined)
    // The rejection is caught here, so a refusal reaches the user through `refusal` and not
    // through a rejected promise in `change`.
    return change({ allOff }, () =>
      client.call('mods.setAllOff', { allOff }).catch(({ message }: Error) => setRefusal(message)),
    )
  }

  // A group's key is its `projectId`, or its `kind` if it has none, so two groups without a
  // project must not share a kind.
  return (
    <Section id={modsSection.id} title={COPY.title} lead={COPY.lead}>
      {shown && (
        <Rows>
          <SwitchRow label={COPY.allOff} on={shown.allOff} onChange={setAllOff} />
        </Rows>
      )}
      {error && <Notice tone="failed">{error}</Notice>}
      {shown?.groups.length === 0 && <NoRows>{COPY.empty}</NoRows>}
      {shown?.groups.map(({ kind, projectId, label, mods }) => (
        <Group key={projectId ?? kind} title={label}>
          <ModsManage
            client={client}
            projectId={projectId}
            mods={mods}
            allOff={shown.allOff}
            onMods={reload}
            reload={reload}
            bare
          />
        </Group>
      ))}
    </Section>
  )
}

export const modsSection: SettingsSection = {
  id: 'mods',
  link: { label: COPY.title, icon: GridIcon },
  body: ModsSection,
}
