import type { SecretKind } from '@pelmoria/contract'
import { type ChangeEvent, useRef } from 'react'
import { Button, PlusIcon, UploadIcon } from '../kit'
import { VAULT_UI } from './texts'

type Props = {
  /** True when a form in the same place has just closed. The buttons then get its focus. */
  focused: boolean
  onAdd: (kind: SecretKind) => void
  onImport: (file: File) => void
}

export const VaultActions = ({ focused, onAdd, onImport }: Props) => {
  const chooser = useRef<HTMLInputElement>(null)
  const onFileChosen = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const file = target.files?.[0]
    target.value = '' // so that the same file can be chosen again
    if (file) onImport(file)
  }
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
      <input ref={chooser} type="file" accept=".csv,text/csv" hidden onChange={onFileChosen} />
    </div>
  )
}
