import type { TaxState, TaxSummary } from '@pelmoria/contract'
import { classes, EmptyState } from '../kit'
import { man } from './amounts'
import { Assumptions } from './assumptions'
import { TAX_UI } from './texts'

export const NowView = ({ state: { profile, summary } }: { state: TaxState }) => {
  if (!profile) return <EmptyState>{TAX_UI.noProfile}</EmptyState>
  const best = summary.expected?.options[0]
  return (
    <>
      {summary.unconfirmed > 0 && (
        <p role="status" className="rounded-lg bg-info/10 px-3 py-2 text-info">
          {TAX_UI.unconfirmed(summary.unconfirmed)}
        </p>
      )}
      <dl className="grid grid-cols-2 gap-2">
        <Stat label={TAX_UI.revenue} value={summary.revenue} />
        <Stat label={TAX_UI.withheld} value={summary.withheld} />
        <Stat label={TAX_UI.paid} value={summary.paid} />
        <Stat label={TAX_UI.expectedRevenue} value={summary.expectedRevenue} />
        {best && (
          <>
            <Stat label={TAX_UI.expectedTax} value={best.tax} />
            <Stat
              label={TAX_UI.may(best)}
              value={Math.abs(best.due)}
              tone={best.due > 0 ? 'text-danger' : 'text-success'}
            />
          </>
        )}
      </dl>
      {summary.booksThreshold > 0 ? <BooksThresholdBar {...summary} /> : <p>{TAX_UI.booksAlready}</p>}
      {best && <Assumptions items={best.assumptions} />}
    </>
  )
}

const Stat = ({ label, value, tone }: { label: string; value: number; tone?: string }) => (
  <div className="rounded-xl border border-border p-3">
    <dt className="text-xs text-muted-foreground">{label}</dt>
    <dd className={classes('mt-1 text-lg font-semibold tabular-nums @2xs:text-xl', tone)}>{man(value)}</dd>
  </div>
)

/** How close the year's expected revenue is to the threshold that makes double-entry books compulsory. */
const BooksThresholdBar = (summary: TaxSummary) => {
  const { expectedRevenue, booksThreshold } = summary
  const reached = Math.min(expectedRevenue, booksThreshold)
  const text = TAX_UI.toBooks(summary)
  return (
    <div>
      <div
        role="progressbar"
        aria-label={text}
        aria-valuemin={0}
        aria-valuemax={booksThreshold}
        aria-valuenow={reached}
        className="h-1.5 overflow-hidden rounded-full bg-selected"
      >
        <div
          className={classes('h-full rounded-full', reached === booksThreshold ? 'bg-danger' : 'bg-info')}
          style={{ width: `${(reached / booksThreshold) * 100}%` }}
        />
      </div>
      <p className="mt-2">{text}</p>
    </div>
  )
}
