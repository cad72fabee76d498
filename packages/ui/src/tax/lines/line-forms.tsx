import { PAYMENT_KINDS, type PaymentKind, type TaxIncomeFields, type TaxPayment } from '@pelmoria/contract'
import { type ComponentProps, type ReactNode, useState } from 'react'
import { Button, dateField, fieldClass, focusField, withoutSent } from '../../kit'
import { typedAmount, usualWithheld } from '../amounts'
import { TAX_UI } from '../texts'

/** Call `saved` once the line is stored. If it is refused, the form keeps it. */
type Props<Line> = { onAdd: (line: Line, saved: () => void) => void }

/** The local date as YYYY-MM-DD. `toISOString` alone would give the date in UTC. */
const today = (): string => {
  const now = new Date()
  return new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 10)
}

/** The chosen day. Until the person chooses one, it is today, even after midnight. */
const useDay = () => {
  const [chosen, choose] = useState<string>()
  return [chosen ?? today(), choose] as const
}

export const IncomeForm = ({ onAdd }: Props<TaxIncomeFields>) => {
  const [date, setDate] = useDay()
  const [typed, setTyped] = useState({ payer: '', gross: '', withheld: '' })
  const bind = (key: keyof typeof typed) => ({
    value: typed[key],
    onText: (text: string) => setTyped({ ...typed, [key]: text }),
  })
  const gross = typedAmount(typed.gross)
  const usual = usualWithheld(gross)
  const withheld = typed.withheld.trim() === '' ? usual : typedAmount(typed.withheld)
  return (
    <LineForm
      ready={typed.payer.trim() !== '' && typed.gross !== ''}
      onAdd={() =>
        onAdd({ date, payer: typed.payer, gross, withheld, memo: '' }, () =>
          setTyped((now) => withoutSent(now, typed)),
        )
      }
      firstRow={
        <>
          <Field label={TAX_UI.date} {...dateField} value={date} onText={setDate} />
          <Field label={TAX_UI.payer} {...bind('payer')} />
        </>
      }
    >
      <Field label={TAX_UI.gross} inputMode="numeric" {...bind('gross')} />
      <Field
        label={TAX_UI.withheldField}
        inputMode="numeric"
        placeholder={Number.isFinite(usual) ? TAX_UI.withheldDefault(usual) : TAX_UI.withheldField}
        {...bind('withheld')}
      />
    </LineForm>
  )
}

export const PaymentForm = ({ onAdd }: Props<Omit<TaxPayment, 'id'>>) => {
  const [date, setDate] = useDay()
  const [kind, setKind] = useState<PaymentKind>('pension')
  const [amount, setAmount] = useState('')
  return (
    <LineForm
      ready={amount !== ''}
      onAdd={() =>
        onAdd({ date, kind, amount: typedAmount(amount), memo: '' }, () =>
          setAmount((now) => (now === amount ? '' : now)),
        )
      }
      firstRow={
        <>
          <Field label={`${TAX_UI.payments} ${TAX_UI.date}`} {...dateField} value={date} onText={setDate} />
          <select
            aria-label={TAX_UI.kind}
            value={kind}
            onChange={({ target }) => setKind(target.value as PaymentKind)}
            className={fieldClass()}
          >
            {PAYMENT_KINDS.map((one) => (
              <option key={one} value={one}>
                {TAX_UI.kinds[one]}
              </option>
            ))}
          </select>
        </>
      }
    >
      <Field label={TAX_UI.amount} inputMode="numeric" value={amount} onText={setAmount} />
    </LineForm>
  )
}

/**
 * Selects the first field's text, so that the person can type the next line over it at once. The text stays until the
 * line is stored, which can take a moment on another PC.
 */
const selectFirstField = (form: HTMLFormElement) => {
  const field = form.querySelector<HTMLInputElement>('input:not([type=date])')
  // While an input has the focus, an on-screen keyboard is open anyway. Otherwise `focusField` leaves it closed.
  if (document.activeElement instanceof HTMLInputElement) field?.focus()
  else focusField(field)
  if (document.activeElement === field) field?.select()
}

interface LineFormProps {
  ready: boolean
  onAdd: () => void
  /** The date, and the payer or the kind of payment. The amounts follow. */
  firstRow: ReactNode
  children: ReactNode
}

const LineForm = ({ ready, onAdd, firstRow, children }: LineFormProps) => (
  <form
    noValidate
    onSubmit={(event) => {
      event.preventDefault()
      onAdd()
      selectFirstField(event.currentTarget)
    }}
    className="mt-2 flex flex-col gap-2 rounded-xl bg-muted p-2"
  >
    <div className="grid gap-2 @2xs:grid-cols-2">{firstRow}</div>
    <div className="flex flex-col gap-2 @2xs:flex-row @2xs:items-center">
      {children}
      <Button type="submit" variant="primary" disabled={!ready}>
        {TAX_UI.add}
      </Button>
    </div>
  </form>
)

type FieldProps = ComponentProps<'input'> & { label: string; onText: (text: string) => void }

const Field = ({ label, placeholder = label, onText, ...rest }: FieldProps) => (
  <input
    {...rest}
    aria-label={label}
    placeholder={placeholder}
    autoComplete="off"
    onChange={({ target }) => onText(target.value)}
    className={fieldClass('min-w-0')}
  />
)
