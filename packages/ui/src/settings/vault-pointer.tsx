/*
 * Draws a card without settings of its own, whose button opens the vault screen through `onRoute`.
 */
import { Button, LockIcon } from '../kit'
import { VAULT_UI } from '../vault/texts'
import { Section } from './parts'
import { atPc, type SectionProps, type SettingsSection } from './settings-section'
import { SETTINGS_COPY } from './texts'

const VaultPointer = ({ onRoute }: SectionProps) => (
  <Section id={vaultPointer.id} title={VAULT_UI.title} lead={SETTINGS_COPY.vaultMoved}>
    <Button size="lg" className="self-start" onClick={() => onRoute({ kind: 'vault' })}>
      {SETTINGS_COPY.openVault}
    </Button>
  </Section>
)

/**
 * `atPc` hides the card and its menu entry where there is no `shell`.
 */
export const vaultPointer: SettingsSection = {
  id: 'vault',
  link: { label: VAULT_UI.title, icon: LockIcon },
  isShown: atPc,
  body: VaultPointer,
}
