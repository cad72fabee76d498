import { ColumnPage } from '../kit'
import type { ScreenProps } from '../routes/screen'
import { VAULT_UI } from './texts'
import { VaultSection } from './vault-section'

/** The vault's page, which only the PC's own window has. */
export const VaultScreen = ({ client, shell }: ScreenProps<'vault'>) => (
  <ColumnPage label={VAULT_UI.title}>{shell && <VaultSection client={client} heading="page" />}</ColumnPage>
)
