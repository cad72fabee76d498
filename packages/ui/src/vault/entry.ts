import { LockIcon, lazyComponent } from '../kit'
import type { ScreenCell } from '../routes/screen-cell'
import { VAULT_UI } from './texts'

export const vaultScreen = lazyComponent(async () => (await import('./vault-screen')).VaultScreen)

export const vaultCell: ScreenCell = {
  route: { kind: 'vault' },
  label: VAULT_UI.title,
  icon: LockIcon,
  useOffered: ({ shell }) => shell !== undefined,
}
