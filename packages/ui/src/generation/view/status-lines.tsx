/*
 * Turns the quote, the shown work and the desk's note into short lines of text, holding no state
 * of its own. Figures and the current run come first, then whatever blocks the next run, then load
 * and file errors, and last the note. The blocking notices are hidden while a run is live.
 */
import type { FlowRun } from '@pelmoria/contract'
import { olderPc } from '../../client/older-pc'
import { BusyDot, classes, Notice } from '../../kit'
import { RUN_STATUS } from '../labels'
import type { ImageState } from '../list/image-list'
import { credits, usd } from '../money'
import { runCost } from '../run-cost'
import { IMG } from '../texts'
import type { GraphDesk } from './graph-desk'
import type { ShownWork } from './shown-work'
import type { Quote } from './use-quote'

interface Props {
  desk: GraphDesk
  shown: ShownWork
  quote: Quote | undefined
  work: ImageState
}

/**
 * The lines under the toolbar: the amount spent, the progress of the run, why the next run cannot start, and the
 * outcome of the last action.
 */
export const StatusLines = ({ desk, shown: { entry, graph, run, liveRun }, quote, work }: Props) => {
  const { spend, available, error } = work
  // The ternary on creditUsd keeps a credit of 0 from being printed as a bare 0, which && would
  // do. The balance is tested by type instead, so a balance of 0 still shows. A file's error
  // appears only without a graph: an unsaved copy supplies one and hides it.
  return (
    <>
      <div className="flex flex-wrap items-end justify-between gap-x-4 text-xs tabular-nums">
        <div className="text-muted-foreground">
          {quote?.creditUsd ? (
            <p>
              {IMG.credit(credits(quote.creditUsd))}
              {typeof quote.balanceUsd === 'number' && IMG.creditLeft(credits(quote.balanceUsd))}
            </p>
          ) : null}
          {spend && (
            <p>
              {IMG.spend(
                usd(spend.todayUsd),
                usd(spend.dailyCapUsd),
                usd(spend.conversationUsd),
                usd(spend.conversationCapUsd),
              )}
            </p>
          )}
        </div>
        {run && <RunLine run={run} />}
      </div>
      {!liveRun && quote?.overCap && <Notice tone="waiting">{IMG.overCap[quote.overCap]}</Notice>}
      {!liveRun && quote && quote.missingKeys.length > 0 && (
        <Notice tone="waiting">{IMG.missingKeys(quote.missingKeys.join(', '))}</Notice>
      )}
      {!available && <Notice tone="failed">{olderPc(error) ? IMG.oldPc : (error as Error).message}</Notice>}
      {!graph && entry?.error && <Notice tone="failed">{IMG.badGraph(entry.error)}</Notice>}
      <DeskNote desk={desk} />
    </>
  )
}

/**
 * Only running and failed have a colour; any other status keeps the default text colour.
 */
const RunLine = ({ run }: { run: FlowRun }) => (
  <p
    className={classes(
      'flex items-center gap-1.5 font-medium',
      run.status === 'running' && 'text-info',
      run.status === 'failed' && 'text-danger',
    )}
  >
    {run.status === 'running' && <BusyDot />}
    {RUN_STATUS[run.status]} · {runCost(run)}
  </p>
)

/** The outcome of the last action. */
export const DeskNote = ({ desk }: { desk: GraphDesk }) => {
  const { note } = desk.state
  // The status element stays mounted without a note, because screen readers announce text more
  // reliably when it enters an existing live region. The inner Notice takes the role none so that
  // the two do not both announce it.
  return (
    <div role="status" className="empty:hidden">
      {note && (
        <Notice role="none" tone={note.tone}>
          {note.text}
        </Notice>
      )}
    </div>
  )
}
