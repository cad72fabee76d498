import { type FormEvent, useState } from 'react'
import { Button, fieldClass } from '../../kit'
import { ClearKeyButton } from '../clear-key-button'

type Props = {
  label: string
  placeholder: string
  saveLabel: string
  busy: boolean
  /** Call `emptyField` once the engine has stored the key. */
  onSave: (key: string, emptyField: () => void) => void
  /** A second button, shown while a key is stored. */
  clear?: { label: string; run: (emptyField: () => void) => void }
}

/** The input for a secret key. A stored key is never shown. */
export const KeyForm = ({ label, placeholder, saveLabel, busy, onSave, clear }: Props) => {
  const [key, setKey] = useState('')
  const emptyField = () => setKey('')
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onSave(key, emptyField)
  }
  return (
    <form onSubmit={submit} className="flex flex-wrap gap-2">
      <input
        type="password"
        autoComplete="off"
        aria-label={label}
        placeholder={placeholder}
        value={key}
        onChange={({ target }) => setKey(target.value)}
        className={fieldClass('w-auto min-w-0 flex-1 basis-32')}
      />
      <Button type="submit" disabled={busy || !key.trim()}>
        {saveLabel}
      </Button>
      {clear && <ClearKeyButton label={clear.label} disabled={busy} onClear={() => clear.run(emptyField)} />}
    </form>
  )
}
