import { ScrollArea, surfaceClass } from '../kit'
import type { ScreenProps } from '../routes/screen'
import { VAULT_UI } from './texts'
import { VaultSection } from './vault-section'

/** The vault's page, which only the PC's own window has. */
export const VaultScreen = ({ client, shell }: ScreenProps<'vault'>) => (
  <div className={surfaceClass('flex min-w-0 flex-1 overflow-hidden')}>
    <ScrollArea label={VAULT_UI.title} className="min-w-0 flex-1 [scrollbar-gutter:stable]">
      <div className="mx-auto max-w-192 p-6 md:pt-10">
        {shell && <VaultSection client={client} heading="page" />}
      </div>
    </ScrollArea>
  </div>
)
