import type { EngineClient, TaxProfile } from '@pelmoria/contract'
import { type ComponentProps, useState } from 'react'
import { Button, Disclosure, dateField, fieldClass, Labelled, Notice, tickClass } from '../../kit'
import { TAX_UI } from '../texts'
import { type FlagKey, fromForm, type TaxProfileForm, type TextKey, toForm } from './form-values'
import { IndustryPicker } from './industry-picker'

interface Props {
  client: EngineClient
  /** The initial values of the form. */
  stored: TaxProfile | null
  error: string | null
  onSave: (profile: TaxProfile) => void
}

export const ProfileForm = ({ client, stored, error, onSave }: Props) => {
  const [form, setForm] = useState(() => toForm(stored))
  const set = (change: Partial<TaxProfileForm>) => setForm((before) => ({ ...before, ...change }))

  const input = (key: TextKey, label: string, kind: ComponentProps<'input'> = { inputMode: 'numeric' }) => (
    <Labelled label={label} className="justify-end">
      <input
        {...kind}
        autoComplete="off"
        value={form[key]}
        onChange={({ target }) => set({ [key]: target.value })}
        className={fieldClass()}
      />
    </Labelled>
  )
  const tickBox = (key: FlagKey) => (
    <label className="flex h-6 items-center gap-1.5">
      <input
        type="checkbox"
        checked={form[key]}
        onChange={({ target }) => set({ [key]: target.checked })}
        className={tickClass()}
      />
      {TAX_UI[key]}
    </label>
  )

  return (
    <form
      aria-label={TAX_UI.profile}
      noValidate
      onSubmit={(event) => {
        event.preventDefault()
        // An incomplete date has an empty value. Saving that would silently change the plan, so an invalid date is
        // sent, which the engine refuses.
        const halfDate = event.currentTarget.querySelector('[type=date]:invalid')
        onSave(fromForm(halfDate ? { ...form, retire: '?' } : form))
      }}
      className="flex flex-col gap-3"
    >
      <IndustryPicker client={client} code={form.industry} onPick={(industry) => set({ industry })} />
      {input('monthly', TAX_UI.monthly)}
      <div className="grid gap-x-2 gap-y-3 @2xs:grid-cols-2">
        {input('salary', TAX_UI.salary)}
        {input('retire', TAX_UI.retire, dateField)}
        {input('leave', TAX_UI.leave, { inputMode: 'decimal' })}
        {input('start', TAX_UI.startMonth)}
        {input('prev', TAX_UI.prev)}
      </div>
      <fieldset className="min-w-0">
        <legend className="mb-1 font-semibold">{TAX_UI.people}</legend>
        <div className="grid gap-2 @2xs:grid-cols-3">
          {input('dependents', TAX_UI.dependents)}
          {input('seniors', TAX_UI.seniors)}
          {input('disabled', TAX_UI.disabled)}
        </div>
        <div className="mt-2 flex gap-4">
          {tickBox('woman')}
          {tickBox('singleParent')}
        </div>
      </fieldset>
      <Disclosure label={TAX_UI.rates}>
        <div className="grid grid-cols-2 gap-2 py-1">
          {input('simple', TAX_UI.simple, { inputMode: 'decimal' })}
          {input('standard', TAX_UI.standard, { inputMode: 'decimal' })}
        </div>
      </Disclosure>
      {error && <Notice tone="failed">{error}</Notice>}
      {form.industry === '' && <p className="text-xs text-muted-foreground">{TAX_UI.industryPick}</p>}
      <Button
        type="submit"
        variant="primary"
        disabled={form.monthly.trim() === '' || form.industry === ''}
        className="self-start"
      >
        {TAX_UI.save}
      </Button>
    </form>
  )
}
