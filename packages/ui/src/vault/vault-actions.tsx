import type { SecretKind } from '@pelmoria/contract'
import { useRef } from 'react'
import { Button, FileInput, PlusIcon, UploadIcon } from '../kit'
import { VAULT_UI } from './texts'

type Props = {
  /** True when a form in the same place has just closed. The buttons then get its focus. */
  focused: boolean
  onAdd: (kind: SecretKind) => void
  onImport: (file: File) => void
}

export const VaultActions = ({ focused, onAdd, onImport }: Props) => {
  const chooser = useRef<HTMLInputElement>(null)
  return (
    <div className="flex flex-wrap gap-2">
      {(['login', 'token'] as const).map((kind) => (
        <Button key={kind} size="lg" autoFocus={focused && kind === 'login'} onClick={() => onAdd(kind)}>
          <PlusIcon size={16} />
          {`${VAULT_UI.kind[kind]} ${VAULT_UI.add}`}
        </Button>
      ))}
      <Button size="lg" variant="outline" onClick={() => chooser.current?.click()}>
        <UploadIcon size={16} />
        {VAULT_UI.import}
      </Button>
      <FileInput ref={chooser} accept=".csv,text/csv" onFiles={([file]) => file && onImport(file)} />
    </div>
  )
}
