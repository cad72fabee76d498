import { LOGIN_TOTP, type VaultItemView } from '@pelmoria/contract'
import { Badge, Button, CopyIcon, ShieldIcon } from '../kit'
import { Row } from '../settings/parts'
import { dotted, hostOf, VAULT_UI } from './texts'

/** The leak check ignores shorter values. */
const MIN_LEAK_CHECK_LENGTH = 8

type Props = {
  secret: VaultItemView
  onCopy: (field: string) => void
  onRevoke: (grant: string) => void
  onEdit: () => void
  onRemove: () => void
}

export const SecretRow = ({ secret, onCopy, onRevoke, onEdit, onRemove }: Props) => {
  const { name, kind, note, fields, origins = [], grants, lastUsedAt, lastUsedBy, exposedAt } = secret
  const copyable = fields.filter((field) => field.type === 'text' && field.name !== LOGIN_TOTP)
  return (
    <Row
      aria-label={name}
      className="[contain-intrinsic-size:auto_104px] [content-visibility:auto]"
      name={
        <>
          {name}
          <Badge tone="quiet">{VAULT_UI.kind[kind]}</Badge>
          <span className="text-xs font-normal text-muted-foreground">{VAULT_UI.fields(fields.length)}</span>
          {exposedAt !== undefined && <Badge tone="failed">{VAULT_UI.exposed}</Badge>}
        </>
      }
      note={
        <>
          <p>{dotted(...fields.map(({ text }) => text), ...origins.map(hostOf))}</p>
          {note && <p>{note}</p>}
          {lastUsedAt !== undefined && <p className="text-xs">{VAULT_UI.lastUsed(lastUsedAt, lastUsedBy)}</p>}
          {fields.some((field) => field.secret && field.size < MIN_LEAK_CHECK_LENGTH) && (
            <p className="text-xs text-warning">{VAULT_UI.short}</p>
          )}
        </>
      }
    >
      {grants.map(({ id, use, uses, lastUsedAt }) => (
        <div key={id} className="flex items-center gap-2 rounded-lg bg-muted py-1 pr-1 pl-3 text-xs">
          <ShieldIcon size={14} className="shrink-0 text-muted-foreground" />
          <p className="min-w-0 flex-1 wrap-anywhere">
            {VAULT_UI.grant(use)}
            <span className="text-muted-foreground"> · {VAULT_UI.grantUses(uses, lastUsedAt)}</span>
          </p>
          <Button
            size="sm"
            variant="ghost"
            aria-label={`${name} ${VAULT_UI.grant(use)} ${VAULT_UI.revoke}`}
            onClick={() => onRevoke(id)}
          >
            {VAULT_UI.revoke}
          </Button>
        </div>
      ))}
      <div className="flex flex-wrap items-center gap-2">
        {copyable.map((field) => (
          <Button key={field.name} size="sm" onClick={() => onCopy(field.name)}>
            <CopyIcon size={14} />
            {VAULT_UI.copy(field.name)}
          </Button>
        ))}
        <div className="ml-auto flex">
          <Button size="sm" variant="ghost" onClick={onEdit}>
            {VAULT_UI.edit}
          </Button>
          <Button
            size="sm"
            variant="ghost"
            aria-label={`${name} ${VAULT_UI.remove}`}
            className="text-danger"
            onClick={onRemove}
          >
            {VAULT_UI.remove}
          </Button>
        </div>
      </div>
    </Row>
  )
}
