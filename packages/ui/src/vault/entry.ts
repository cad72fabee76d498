import { LockIcon, lazyComponent } from '../kit'
import type { ScreenCell } from '../routes/screen-cell'
import { SCREEN_NAMES } from '../texts/screens'

export const vaultScreen = lazyComponent(async () => (await import('./vault-screen')).VaultScreen)

export const vaultCell: ScreenCell = {
  route: { kind: 'vault' },
  label: SCREEN_NAMES.vault,
  icon: LockIcon,
  useOffered: ({ shell }) => shell !== undefined,
}
