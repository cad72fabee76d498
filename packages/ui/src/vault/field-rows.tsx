import { LOGIN_TOTP } from '@pelmoria/contract'
import type { Ref } from 'react'
import { fieldClass, IconButton, Labelled, multilinePaste, Segments, XIcon } from '../kit'
import { Footnote } from '../settings/parts'
import type { DraftField } from './draft'
import { VAULT_UI } from './texts'

type Props = { field: DraftField; onChange: (field: DraftField) => void }

/** Focuses a field that the person has just added. When a form opens, its first field gets the focus afterwards. */
const focus = (input: HTMLInputElement | null) => input?.focus()

const TYPES = [
  ['text', VAULT_UI.text],
  ['file', VAULT_UI.file],
] as const

type ValueProps = Props & {
  ref?: Ref<HTMLInputElement>
  masked: boolean
  label?: string
  example?: string
  lines?: boolean
}

const ValueInput = ({ ref, field, onChange, masked, label, example, lines }: ValueProps) => (
  <input
    ref={ref}
    type={masked ? 'password' : 'text'}
    aria-label={label}
    autoComplete="off"
    spellCheck={false}
    placeholder={field.was ? VAULT_UI.keep : example}
    value={field.value ?? ''}
    onChange={({ target }) => onChange({ ...field, value: target.value })}
    onPaste={lines ? multilinePaste((value) => onChange({ ...field, value })) : undefined}
    className={fieldClass('h-9 w-full min-w-0 font-normal')}
  />
)

export const LoginField = ({ field, onChange }: Props) => {
  const { name } = field
  return (
    <div className="flex flex-col gap-1">
      <Labelled label={VAULT_UI[name === 'username' || name === LOGIN_TOTP ? name : 'password']}>
        <ValueInput ref={focus} field={field} onChange={onChange} masked={name !== 'username'} />
      </Labelled>
      {name === LOGIN_TOTP && <Footnote>{VAULT_UI.totpNote}</Footnote>}
    </div>
  )
}

export const TokenField = ({ field, onChange, onRemove }: Props & { onRemove: () => void }) => {
  const name = field.name || VAULT_UI.unnamedField
  const isFile = field.type === 'file'
  return (
    <div className="flex flex-wrap items-center gap-2">
      <input
        ref={focus}
        aria-label={VAULT_UI.fieldName}
        autoComplete="off"
        spellCheck={false}
        placeholder={VAULT_UI.fieldNamePlaceholder}
        value={field.name}
        onChange={({ target }) => onChange({ ...field, name: target.value })}
        className={fieldClass('h-9 min-w-0 flex-1 basis-40')}
      />
      <Segments
        label={VAULT_UI.fieldType(name)}
        options={TYPES}
        chosen={field.type}
        onChoose={(type) => type !== field.type && onChange({ ...field, type, value: '' })}
      />
      <div className="flex flex-1 basis-72 items-center gap-1">
        <ValueInput
          field={field}
          onChange={onChange}
          masked={!isFile}
          lines={!isFile}
          label={isFile ? VAULT_UI.filePath(name) : VAULT_UI.fieldValue(name)}
          example={isFile ? VAULT_UI.filePathPlaceholder : undefined}
        />
        <IconButton label={VAULT_UI.removeField(name)} onClick={onRemove}>
          <XIcon size={16} />
        </IconButton>
      </div>
    </div>
  )
}
