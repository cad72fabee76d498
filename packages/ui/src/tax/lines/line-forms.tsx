import { PAYMENT_KINDS, type PaymentKind, type TaxIncomeFields, type TaxPayment } from '@pelmoria/contract'
import { type ComponentProps, type ReactNode, useEffectEvent, useLayoutEffect } from 'react'
import { Button, dateField, fieldClass, focusField, withoutSent } from '../../kit'
import { useKeptState } from '../../unsaved'
import { typedAmount, usualWithheld } from '../amounts'
import { TAX_UI } from '../texts'

interface Props<Line> {
  /** The prefix of the places in `keptWork` for this PC's unsaved lines. */
  draftKey: string
  /** Call `saved` once the line is stored. If it is refused, the form keeps it. */
  onAdd: (line: Line, saved: () => void) => void
}

/** The local date as YYYY-MM-DD. `toISOString` alone would give the date in UTC. */
const today = (): string => {
  const now = new Date()
  return new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 10)
}

/** The `date` is today until the person chooses one, even after midnight. */
type Dated = { date?: string }

/**
 * The line that is being typed. It survives when the person leaves the form, but only once it `isBegun`: a date chosen
 * for an earlier line would otherwise go into one that is typed weeks later.
 */
const useUnsavedLine = <Line extends Dated>(place: string, empty: Line, isBegun: (line: Line) => boolean) => {
  const [line, setLine] = useKeptState(place, empty)
  const dropChoices = useEffectEvent(() => {
    if (!isBegun(line)) setLine(empty)
  })
  useLayoutEffect(() => dropChoices(), [])
  return [line, setLine] as const
}

const NO_INCOME = { payer: '', gross: '', withheld: '' }
type IncomeTexts = typeof NO_INCOME

export const IncomeForm = ({ draftKey, onAdd }: Props<TaxIncomeFields>) => {
  const [{ date = today(), ...typed }, setLine] = useUnsavedLine<IncomeTexts & Dated>(
    `${draftKey}:income`,
    NO_INCOME,
    ({ payer, gross, withheld }) => payer + gross + withheld !== '',
  )
  const bind = (key: keyof IncomeTexts) => ({
    value: typed[key],
    onText: (text: string) => setLine((now) => ({ ...now, [key]: text })),
  })
  const gross = typedAmount(typed.gross)
  const usual = usualWithheld(gross)
  const withheld = typed.withheld.trim() === '' ? usual : typedAmount(typed.withheld)
  return (
    <LineForm
      ready={typed.payer.trim() !== '' && typed.gross !== ''}
      onAdd={() =>
        onAdd({ date, payer: typed.payer, gross, withheld, memo: '' }, () =>
          setLine(({ date, ...now }) => ({ ...withoutSent(now, typed), date })),
        )
      }
      firstRow={
        <>
          <Field
            label={TAX_UI.date}
            {...dateField}
            value={date}
            onText={(date) => setLine((now) => ({ ...now, date }))}
          />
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

interface TypedPayment extends Dated {
  kind: PaymentKind
  amount: string
}
const NO_PAYMENT: TypedPayment = { kind: 'pension', amount: '' }

export const PaymentForm = ({ draftKey, onAdd }: Props<Omit<TaxPayment, 'id'>>) => {
  const [{ date = today(), kind, amount }, setLine] = useUnsavedLine(
    `${draftKey}:payment`,
    NO_PAYMENT,
    ({ amount }) => amount !== '',
  )
  const set = (change: Partial<TypedPayment>) => setLine((now) => ({ ...now, ...change }))
  return (
    <LineForm
      ready={amount !== ''}
      onAdd={() =>
        onAdd({ date, kind, amount: typedAmount(amount), memo: '' }, () =>
          setLine((now) => (now.amount === amount ? { ...now, amount: '' } : now)),
        )
      }
      firstRow={
        <>
          <Field
            label={`${TAX_UI.payments} ${TAX_UI.date}`}
            {...dateField}
            value={date}
            onText={(date) => set({ date })}
          />
          <select
            aria-label={TAX_UI.kind}
            value={kind}
            onChange={({ target }) => set({ kind: target.value as PaymentKind })}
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
      <Field label={TAX_UI.amount} inputMode="numeric" value={amount} onText={(amount) => set({ amount })} />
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
