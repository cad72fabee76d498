import type { VaultItemView } from '@pelmoria/contract'
import { memo } from 'react'
import { rovingList } from '../kit'
import { Rows } from '../settings/parts'
import { SecretRow } from './secret-row'
import { VAULT_UI } from './texts'

type Props = {
  secrets: readonly VaultItemView[]
  onCopy: (id: string, field: string) => void
  onRevoke: (id: string, grant: string) => void
  onEdit: (secret: VaultItemView) => void
  onRemove: (secret: VaultItemView) => void
}

/**
 * Rendered only for a new listing, so that typing in the form stays fast. The handlers are those of that render, so
 * they must not read state.
 */
export const SecretList = memo(
  ({ secrets, onCopy, onRevoke, onEdit, onRemove }: Props) => (
    <Rows ref={rovingList} aria-label={VAULT_UI.title}>
      {secrets.map((secret) => (
        <SecretRow
          key={secret.id}
          secret={secret}
          onCopy={(field) => onCopy(secret.id, field)}
          onRevoke={(grant) => onRevoke(secret.id, grant)}
          onEdit={() => onEdit(secret)}
          onRemove={() => onRemove(secret)}
        />
      ))}
    </Rows>
  ),
  (before, now) => before.secrets === now.secrets,
)
