import type { FlowRun } from '@pelmoria/contract'
import { usd } from './money'
import { IMG } from './texts'

/** The cost of a run, and the possible cost of clips that are still being made. */
export const runCost = ({ costUsd, creditUsd, clipsUsd }: FlowRun): string =>
  [
    clipsUsd && costUsd === 0 ? '' : usd(costUsd),
    creditUsd ? IMG.runCredit(usd(creditUsd)) : '',
    clipsUsd ? IMG.clipsGoOn(usd(clipsUsd)) : '',
  ]
    .filter(Boolean)
    .join(' · ')
