import { LOGIN_TOTP, type SecretInput, secretInputProblems } from '@pelmoria/contract'
import { type FormEvent, useRef } from 'react'
import { Button, fieldClass, Labelled, Notice, PlusIcon } from '../kit'
import { blankField, type Draft, type DraftField, inputOf, KNOWN_LOGINS } from './draft'
import { LoginField, TokenField } from './field-rows'
import { VAULT_UI } from './texts'

type Props = {
  draft: Draft
  onChange: (draft: Draft) => void
  onSave: (input: SecretInput) => void
  onCancel: () => void
}

/** Adds or edits one secret. */
export const SecretForm = ({ draft, onChange, onSave, onCancel }: Props) => {
  const { id, kind, fields } = draft
  const input = inputOf(draft)
  const problems = [...new Set(secretInputProblems(input, !id))]
  const touched = draft.name !== '' || fields.some(({ value }) => value)
  const title = `${VAULT_UI.kind[kind]} ${id ? VAULT_UI.edit : VAULT_UI.add}`
  const totp = fields.find(({ name }) => name === LOGIN_TOTP)
  const login = useRef<HTMLDivElement>(null)

  const fieldProps = (member: 'name' | 'note' | 'origins') => ({
    value: draft[member],
    onChange: ({ target }: { target: { value: string } }) => onChange({ ...draft, [member]: target.value }),
    className: fieldClass(member === 'origins' ? 'py-2 font-normal' : 'h-9 font-normal'),
    spellCheck: false,
    autoComplete: 'off',
  })
  const add = (name?: string) => onChange({ ...draft, fields: [...fields, blankField(name)] })
  const remove = (field: DraftField) => onChange({ ...draft, fields: fields.filter((one) => one !== field) })
  const change = (field: DraftField) =>
    onChange({ ...draft, fields: fields.map((one) => (one.key === field.key ? field : one)) })
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (problems.length === 0) onSave(input)
  }

  return (
    <form
      ref={reveal}
      aria-label={title}
      onSubmit={submit}
      className="flex flex-col gap-3 rounded-xl border p-4"
    >
      <h3 className="text-lg font-semibold">{title}</h3>
      <div className="grid gap-3 sm:grid-cols-2">
        <Labelled label={VAULT_UI.name}>
          <input {...fieldProps('name')} placeholder={VAULT_UI.namePlaceholder} />
        </Labelled>
        <Labelled label={VAULT_UI.note}>
          <input {...fieldProps('note')} />
        </Labelled>
      </div>
      {kind === 'login' ? (
        <>
          {!id &&
            KNOWN_LOGINS.map(({ label, name, origins }) => (
              <Button
                key={name}
                size="sm"
                variant="outline"
                className="self-start"
                // biome-ignore lint/plugin: it leads to the fields that are left to fill in
                onClick={() => {
                  onChange({ ...draft, name, origins: origins.join('\n') })
                  login.current?.querySelector('input')?.focus()
                }}
              >
                {label}
              </Button>
            ))}
          <Labelled label={VAULT_UI.origins}>
            <textarea {...fieldProps('origins')} aria-label={VAULT_UI.origins} rows={2} />
          </Labelled>
          <div ref={login} className="contents">
            {fields.map((field) => (
              <LoginField key={field.key} field={field} onChange={change} />
            ))}
          </div>
          <Button size="sm" className="self-start" onClick={() => (totp ? remove(totp) : add(LOGIN_TOTP))}>
            {totp ? VAULT_UI.removeTotp : VAULT_UI.addTotp}
          </Button>
        </>
      ) : (
        <>
          {fields.map((field) => (
            <TokenField key={field.key} field={field} onChange={change} onRemove={() => remove(field)} />
          ))}
          <Button size="sm" className="self-start" onClick={() => add()}>
            <PlusIcon size={14} />
            {VAULT_UI.addField}
          </Button>
        </>
      )}
      {touched && problems.length > 0 && (
        <div aria-live="polite" className="flex flex-col gap-1">
          {problems.map((problem) => (
            <Notice key={problem} tone="failed" role="none">
              {problem}
            </Notice>
          ))}
        </div>
      )}
      <div className="flex justify-end gap-2">
        <Button onClick={onCancel}>{VAULT_UI.cancel}</Button>
        <Button type="submit" variant="primary" disabled={problems.length > 0}>
          {VAULT_UI.save}
        </Button>
      </div>
    </form>
  )
}

/** Scrolls to the form, which opens below the list, and focuses its first field. */
const reveal = (form: HTMLFormElement | null) => {
  form?.scrollIntoView({ block: 'nearest' })
  form?.querySelector('input')?.focus()
}
