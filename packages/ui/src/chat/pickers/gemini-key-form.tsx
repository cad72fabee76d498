import { type FormEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { Button, fieldClass } from '../../kit'
import { PROVIDER_UI } from './texts'

type Props = { busy: boolean; onSave: (key: string) => void }

/** Asks for the key that the vault does not hold yet. */
export const GeminiKeyForm = ({ busy, onSave }: Props) => {
  const [key, setKey] = useState('')
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => field.current?.focus(), [])

  const save = (event: FormEvent) => {
    event.preventDefault()
    if (!busy && key.trim()) onSave(key)
  }
  // The menu around the field would handle the keys that move the caret.
  const hideKeysFromMenu = (event: KeyboardEvent) => event.stopPropagation()
  return (
    <form className="flex w-full flex-col items-end gap-2" onSubmit={save} onKeyDown={hideKeysFromMenu}>
      <input
        ref={field}
        type="password"
        autoComplete="off"
        aria-label={PROVIDER_UI.keyField}
        placeholder={PROVIDER_UI.keyPlaceholder}
        value={key}
        onChange={(event) => setKey(event.target.value)}
        className={fieldClass()}
      />
      <Button type="submit" variant="primary" size="sm" disabled={busy || !key.trim()}>
        {PROVIDER_UI.keySave}
      </Button>
    </form>
  )
}
