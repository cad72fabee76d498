/*
 * Shows a short notice in the settings that the apps are found elsewhere, with a button that leads
 * to them. It stores nothing and calls no engine method: the button just asks for the apps route
 * through onRoute.
 */
import { Button, ImageIcon } from '../kit'
import { Section } from './parts'
import type { SectionProps, SettingsSection } from './settings-section'
import { SETTINGS_COPY } from './texts'

const AppsPointer = ({ onRoute }: SectionProps) => (
  <Section id={appsPointer.id} title={SETTINGS_COPY.appsTitle} lead={SETTINGS_COPY.appsMoved}>
    <Button size="lg" className="self-start" onClick={() => onRoute({ kind: 'apps' })}>
      {SETTINGS_COPY.openApps}
    </Button>
  </Section>
)

export const appsPointer: SettingsSection = {
  id: 'apps-pointer',
  link: { label: SETTINGS_COPY.appsLink, icon: ImageIcon },
  body: AppsPointer,
}
