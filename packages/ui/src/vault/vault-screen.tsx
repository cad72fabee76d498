import { ColumnPage } from '../kit'
import type { ScreenProps } from '../routes/screen'
import { VAULT_UI } from './texts'
import { VaultSection } from './vault-section'

/** The vault's page. Only the PC's own window has it. */
export const VaultScreen = ({ client, shell }: ScreenProps<'vault'>) => (
  <ColumnPage label={VAULT_UI.title}>{shell && <VaultSection client={client} heading="page" />}</ColumnPage>
)
