/*
 * Lists the given runs with their time, outcome, cost and starter, under a heading with the total.
 * Entries keep the order of `runs`, so the caller decides it. The total adds `costUsd` only: clip
 * amounts that `runCost` may write on a line are not in it. With no runs, the total gives way to a
 * short text.
 */
import type { FlowRun } from '@pelmoria/contract'
import { classes, shortTime } from '../../kit'
import { RUN_STATUS } from '../labels'
import { usd } from '../money'
import { runCost } from '../run-cost'
import { IMG } from '../texts'

/** The cost and the outcome of each run of the graph, newest first. */
export const RunLog = ({ runs }: { runs: readonly FlowRun[] }) => (
  <section aria-label={IMG.log} className="flex flex-col gap-3 border-t pt-4">
    <header className="flex items-baseline justify-between gap-2">
      <h3 className="text-sm font-semibold">{IMG.log}</h3>
      {runs.length > 0 && (
        <span className="text-xs text-muted-foreground tabular-nums">
          {IMG.total(usd(runs.reduce((sum, { costUsd }) => sum + costUsd, 0)))}
        </span>
      )}
    </header>
    {runs.length === 0 ? (
      <p className="text-sm text-muted-foreground">{IMG.noRuns}</p>
    ) : (
      <ol className="flex flex-col gap-2 text-xs">
        {runs.map((run) => (
          <Entry key={run.id} run={run} />
        ))}
      </ol>
    )}
  </section>
)

/**
 * `startedAt` must be a valid time, since `toISOString` throws a RangeError on an invalid date. A
 * starter with no text of its own in `IMG.by` is shown as its raw value.
 */
const Entry = ({ run }: { run: FlowRun }) => {
  const { startedAt, status, by, nodes } = run
  // Gone through twice below, so all failures stand above all notes. A failed node that also has a
  // note gets two lines.
  const states = Object.entries(nodes)
  return (
    <li className="wrap-anywhere">
      <div className="flex flex-wrap gap-x-3 tabular-nums">
        <time dateTime={new Date(startedAt).toISOString()} className="w-20 text-muted-foreground">
          {shortTime(startedAt)}
        </time>
        <span className={classes('font-medium', status === 'failed' && 'text-danger')}>
          {RUN_STATUS[status]}
        </span>
        <span>{runCost(run)}</span>
        <span className="ml-auto text-muted-foreground">{IMG.by[by] ?? by}</span>
      </div>
      {states.map(
        ([id, { state, error = '' }]) =>
          state === 'failed' && (
            <p key={id} className="mt-0.5 text-danger">
              {id}: {error}
            </p>
          ),
      )}
      {states.map(
        ([id, { note }]) =>
          note && (
            <p key={id} className="mt-0.5 text-muted-foreground">
              {id}: {note}
            </p>
          ),
      )}
    </li>
  )
}
