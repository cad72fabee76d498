/*
 * Shows how this PC stands in the team network and, where supported, a switch that shows or hides
 * its room. `statusLine` reduces the status answer to one sentence, and the same answer decides
 * through `hidingSupported` whether the switch can appear.
 */
import type { MethodResult } from '@pelmoria/contract'
import { useAnswer } from '../../client/use-answer'
import { UsersIcon } from '../../kit'
import { hideFromTeam, hidingSupported, OFFICE, useOfficeView } from '../../office'
import { Footnote, NoRows, Rows, Section, SwitchRow } from '../parts'
import type { SectionProps, SettingsSection } from '../settings-section'
import { SETTINGS_COPY } from '../texts'
import { NETWORK_COPY } from './texts'

/**
 * Reports the first obstacle it finds, in the order not installed, not running, no team. The names
 * and counts are used only when none of them applies.
 */
const statusLine = ({ installed, running, team, me, machines, sessions }: MethodResult<'network.status'>) => {
  if (!installed) return NETWORK_COPY.notInstalled
  if (!running) return NETWORK_COPY.notRunning
  return team ? NETWORK_COPY.team(team, me ?? '', machines, sessions) : NETWORK_COPY.noTeam
}

/** This PC's place in the team network. */
const NetworkSection = ({ client }: SectionProps) => {
  const { answer } = useAnswer(client, 'network.status', {})
  const canHide = hidingSupported(answer)
  // A hook has to run on each render, so `canHide` is passed in as an argument instead of skipping
  // the call.
  const office = useOfficeView(client, canHide)
  // The switch means "shown" while the office view stores "hidden", so the value is negated both
  // ways: turning the switch on sends false.
  return (
    <Section id={networkSection.id} title={NETWORK_COPY.title} lead={NETWORK_COPY.lead}>
      <Footnote>{SETTINGS_COPY.unaskedToo}</Footnote>
      {answer && <NoRows>{statusLine(answer)}</NoRows>}
      {canHide && office && (
        <Rows>
          <SwitchRow
            label={OFFICE.showRoom}
            note={OFFICE.showRoomHint}
            on={!office.hiddenRoom}
            onChange={(on) => hideFromTeam(client, null, !on)}
          />
        </Rows>
      )}
    </Section>
  )
}

export const networkSection: SettingsSection = {
  id: 'network',
  link: { label: NETWORK_COPY.title, icon: UsersIcon },
  body: NetworkSection,
}
