import type { EngineClient, TaxState } from '@pelmoria/contract'
import type { Dispatch, ReactNode, SetStateAction } from 'react'
import { Badge, Button, IconButton, Notice, TrashIcon, UNDO_MS, UndoBar, useTimeout } from '../../kit'
import { draftKeyOf } from '../../unsaved'
import { man } from '../amounts'
import { TAX_UI } from '../texts'
import { useLedgerChange } from '../use-ledger-change'
import { IncomeForm, PaymentForm } from './line-forms'

/** A removed line that can be restored. */
export interface RemovedLine {
  id: string
  name: string
  /** Returns the state of the given year, which need not be the line's. */
  restore: (year: number) => Promise<TaxState>
}

interface Props {
  client: EngineClient
  state: TaxState
  onState: (state: TaxState) => void
  onYear: (year: number) => void
  /** The latest first. Held by the tab, since this view is unmounted while another one is shown. */
  removed: readonly RemovedLine[]
  onRemoved: Dispatch<SetStateAction<readonly RemovedLine[]>>
}

export const LinesView = ({ client, state, onState, onYear, removed, onRemoved }: Props) => {
  const { year, incomes, payments } = state
  const draftKey = draftKeyOf(client, 'tax')
  const { error, change } = useLedgerChange(onState)
  const [lastRemoved] = removed
  useTimeout((ended) => onRemoved((lines) => (lines[0] === ended ? [] : lines)), UNDO_MS, lastRemoved)
  const offerUndo = (line: RemovedLine) => onRemoved((lines) => [line, ...lines])
  const remove = (method: 'tax.removeIncome' | 'tax.removePayment', line: RemovedLine) => () =>
    change(
      line.id,
      () => client.call(method, { id: line.id, year }),
      () => offerUndo(line),
    )
  const undo = (line: RemovedLine) => {
    onRemoved((lines) => lines.filter((one) => one !== line))
    change(line.id, () =>
      line.restore(year).catch((error) => {
        offerUndo(line) // there is no other copy of the line
        throw error
      }),
    )
  }

  /** If the new line belongs to another year, the tab switches to that year. */
  const add = (
    form: 'income' | 'payment',
    date: string,
    save: (year: number) => Promise<TaxState>,
    saved: () => void,
  ) => {
    const lineYear = date === '' ? year : Number(date.slice(0, 4))
    change(
      form,
      () => save(lineYear),
      () => {
        saved()
        if (lineYear !== year) onYear(lineYear)
      },
    )
  }

  return (
    <>
      {error && (
        // Sticky, since the forms are below all lines of the year.
        <div className="sticky top-0 z-10 bg-background py-1">
          <Notice tone="failed">{error}</Notice>
        </div>
      )}
      <section aria-label={TAX_UI.incomes}>
        <Lines title={TAX_UI.incomes}>
          {incomes.map(({ id, source, confirmed, ...income }) => (
            <Line
              key={id}
              date={income.date}
              name={income.payer}
              mark={source === 'ai' && <Badge tone={confirmed ? 'quiet' : 'waiting'}>{TAX_UI.fromAi}</Badge>}
              amount={income.gross}
              // Shown in full until it is confirmed: the agent may have misread a digit that the rounded amount hides.
              exact={confirmed ? undefined : TAX_UI.toConfirm(income.gross, income.withheld)}
              onConfirm={
                confirmed ? undefined : () => change(id, () => client.call('tax.confirmIncome', { id, year }))
              }
              onRemove={remove('tax.removeIncome', {
                id,
                name: `${income.date} ${income.payer}`,
                // `tax.saveIncome` would store an agent's line as the person's own, and as confirmed.
                restore: (year) =>
                  source === 'ai'
                    ? client.call('tax.restoreAiIncome', { income: { ...income, confirmed }, year })
                    : client.call('tax.saveIncome', { income, year }),
              })}
            />
          ))}
        </Lines>
        <IncomeForm
          draftKey={draftKey}
          onAdd={(income, saved) =>
            add('income', income.date, (year) => client.call('tax.saveIncome', { income, year }), saved)
          }
        />
      </section>
      <section aria-label={TAX_UI.payments}>
        <Lines title={TAX_UI.payments}>
          {payments.map(({ id, ...payment }) => (
            <Line
              key={id}
              date={payment.date}
              name={TAX_UI.kinds[payment.kind]}
              amount={payment.amount}
              onRemove={remove('tax.removePayment', {
                id,
                name: `${payment.date} ${TAX_UI.kinds[payment.kind]}`,
                restore: (year) => client.call('tax.savePayment', { payment, year }),
              })}
            />
          ))}
        </Lines>
        <PaymentForm
          draftKey={draftKey}
          onAdd={(payment, saved) =>
            add('payment', payment.date, (year) => client.call('tax.savePayment', { payment, year }), saved)
          }
        />
      </section>
      {lastRemoved && (
        // At the foot of the tool, where it stays under the pointer while lines come back.
        <div data-repeats className="sticky bottom-0 z-10 order-last mt-auto">
          <UndoBar onUndo={() => undo(lastRemoved)}>{TAX_UI.removed(lastRemoved.name)}</UndoBar>
        </div>
      )}
    </>
  )
}

const Lines = ({ title, children }: { title: string; children: ReactNode[] }) => (
  <>
    <h3 className="font-semibold">{title}</h3>
    {children.length > 0 ? (
      <ul className="mt-1 divide-y divide-border">{children}</ul>
    ) : (
      <p className="py-2 text-muted-foreground">{TAX_UI.none}</p>
    )}
  </>
)

interface LineProps {
  date: string
  name: string
  mark?: ReactNode
  amount: number
  exact?: string
  onConfirm?: () => void
  onRemove: () => void
}

const Line = ({ date, name, mark, amount, exact, onConfirm, onRemove }: LineProps) => (
  <li className="flex items-center gap-1 py-1.5">
    <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2">
      <time className="w-full text-xs text-muted-foreground tabular-nums @sm:w-auto">{date}</time>
      <span className="min-w-0 wrap-anywhere">{name}</span>
      {mark}
      {exact && <span className="w-full text-xs text-muted-foreground tabular-nums">{exact}</span>}
    </div>
    <span className="shrink-0 px-1 font-medium tabular-nums">{man(amount)}</span>
    {onConfirm && (
      <Button size="sm" onClick={onConfirm}>
        {TAX_UI.confirm}
      </Button>
    )}
    <IconButton size="sm" label={`${name} ${TAX_UI.remove}`} title={TAX_UI.remove} onClick={onRemove}>
      <TrashIcon size={14} />
    </IconButton>
  </li>
)
