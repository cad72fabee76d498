import type { FlowRun } from '@pelmoria/contract'
import { usd } from './money'
import { IMG } from './texts'

/** What a run has cost, and what clips may still cost that go on being made. */
export const runCost = ({ costUsd, creditUsd, clipsUsd }: FlowRun): string =>
  [
    clipsUsd && costUsd === 0 ? '' : usd(costUsd),
    creditUsd ? IMG.runCredit(usd(creditUsd)) : '',
    clipsUsd ? IMG.clipsGoOn(usd(clipsUsd)) : '',
  ]
    .filter(Boolean)
    .join(' · ')
