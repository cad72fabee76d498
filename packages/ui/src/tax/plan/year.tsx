import type { TaxOption, TaxPlanYear } from '@pelmoria/contract'
import { useState } from 'react'
import { Disclosure, FoldMark, Unfold } from '../../kit'
import { man } from '../amounts'
import { Assumptions } from '../assumptions'
import { TAX_UI } from '../texts'

/** The ways to file one year's taxes. All but the best are collapsed. */
export const Year = ({ y: { year, kind, options }, alone }: { y: TaxPlanYear; alone: boolean }) => {
  const [best, ...others] = options
  if (!best) return null
  const title = alone ? TAX_UI.thisYear : TAX_UI.years[kind]
  return (
    <section aria-label={`${year} ${title}`} className="flex flex-col gap-2">
      <h3 className="font-semibold">{`${year} · ${title}`}</h3>
      <Option option={best} />
      {others.length > 0 && (
        <Disclosure label={TAX_UI.others(others.length)}>
          <div className="flex flex-col gap-2 pt-1">
            {others.map((option) => (
              <Option key={option.method} option={option} />
            ))}
          </div>
        </Disclosure>
      )}
    </section>
  )
}

const Option = ({ option }: { option: TaxOption }) => {
  const [open, setOpen] = useState(false)
  return (
    <div className="rounded-xl border border-border">
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="grid w-full grid-cols-[1fr_auto_auto] items-center gap-x-2 gap-y-1 rounded-xl p-3 text-left -outline-offset-2 hover:bg-muted"
      >
        <span className="font-medium">{option.label}</span>
        <span className="col-span-full row-start-2 text-xs text-muted-foreground *:inline-block">
          <span>{`${TAX_UI.tax} ${man(option.tax)} ·`}</span>{' '}
          <span>{`${TAX_UI.insurance} ${man(option.insurance)} ·`}</span>{' '}
          <span>{`${TAX_UI.may(option)} ${man(Math.abs(option.due))}`}</span>
        </span>
        <span className="text-right">
          <span className="block text-xs text-muted-foreground">{TAX_UI.net}</span>
          <span className="text-lg font-semibold tabular-nums">{man(option.net / 12)}</span>
        </span>
        <FoldMark open={open} className="text-muted-foreground" />
      </button>
      <Unfold open={open}>
        <div className="mx-3 border-t border-border py-2">
          <dl className="mb-1">
            {option.lines.map(({ key, label, amount }) => (
              <div key={key} className="flex justify-between gap-3 py-0.5">
                <dt className="text-muted-foreground">{label}</dt>
                <dd className="shrink-0 tabular-nums">{man(amount)}</dd>
              </div>
            ))}
          </dl>
          <Assumptions items={option.assumptions} />
        </div>
      </Unfold>
    </div>
  )
}
