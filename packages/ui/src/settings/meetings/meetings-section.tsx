/*
 * Registers the meeting card of the settings and composes its body from the models, the voice
 * profiles and the storage. All three get the same engine client, but only the storage gets the
 * shell, which it needs to open a folder on this PC.
 */
import { appShown } from '../../apps'
import { MicIcon } from '../../kit'
import { Section } from '../parts'
import type { SectionProps, SettingsSection } from '../settings-section'
import { Models } from './models'
import { Storage } from './storage'
import { MEETING_SETTINGS_COPY } from './texts'
import { VoiceProfilesTable } from './voice-profiles-table'

const MeetingSettings = ({ client, shell }: SectionProps) => (
  <Section id={meetingsSection.id} {...MEETING_SETTINGS_COPY}>
    <Models client={client} />
    <VoiceProfilesTable client={client} />
    <Storage client={client} shell={shell} />
  </Section>
)

export const meetingsSection: SettingsSection = {
  id: 'meeting-settings',
  link: { label: MEETING_SETTINGS_COPY.title, icon: MicIcon },
  isShown: ({ apps }) => appShown(apps, 'meeting'),
  body: MeetingSettings,
}
