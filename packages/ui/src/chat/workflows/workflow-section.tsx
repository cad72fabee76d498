/*
 * Splits the workflows into running and ended ones and draws both groups with the same row
 * function, the ended ones inside a `Disclosure`. Whether a row is open is not stored but worked
 * out from the workflow's status and the list of flipped ids. A press on a row changes only that
 * list.
 */
import type { SessionView, WorkflowView } from '@pelmoria/contract'
import { useState } from 'react'
import { BusyDot, classes, Disclosure, FoldMark, rovingList, Unfold } from '../../kit'
import { WORKFLOW_COPY } from './texts'
import { WorkflowDetail } from './workflow-detail'
import { title, workflowSummary } from './workflow-summary'

/** All workflows of a conversation. The running ones are unfolded, the others are folded. */
export const WorkflowSection = ({ view }: { view: SessionView | null }) => {
  /** The workflows that the person has folded or unfolded against the default. */
  const [flipped, setFlipped] = useState<readonly string[]>([])
  // `toReversed` makes a copy, so the list in `view` keeps its order. A null view gives an empty
  // list and renders nothing, just like a conversation without workflows.
  const newestFirst = view?.workflows.toReversed() ?? []
  if (newestFirst.length === 0) return null

  const running = newestFirst.filter(isRunning)
  const ended = newestFirst.filter((workflow) => !isRunning(workflow))
  // Works on the latest list rather than the rendered one, so two quick presses both count: []
  // becomes ['a'], then [] again.
  const toggle = (id: string) =>
    setFlipped((now) => (now.includes(id) ? now.filter((one) => one !== id) : [...now, id]))
  // The comparison acts as an exclusive or. A running workflow that is not flipped gives true !==
  // false, so it is open; an ended one gives false !== false, so it is folded until its id is in
  // `flipped`.
  const row = (workflow: WorkflowView) => (
    <Row
      key={workflow.id}
      workflow={workflow}
      open={isRunning(workflow) !== flipped.includes(workflow.id)}
      onPress={() => toggle(workflow.id)}
    />
  )
  return (
    <section ref={rovingList} aria-label={WORKFLOW_COPY.tab}>
      <h3 className="text-xs text-muted-foreground">{WORKFLOW_COPY.tab}</h3>
      <ul className="mt-1">{running.map(row)}</ul>
      {ended.length > 0 && (
        <Disclosure label={WORKFLOW_COPY.done(ended.length)}>
          <ul>{ended.map(row)}</ul>
        </Disclosure>
      )}
    </section>
  )
}

/**
 * Every other status counts as ended, so each workflow lands in exactly one of the two groups.
 */
const isRunning = ({ status }: WorkflowView) => status === 'running'

/**
 * The row keeps no fold state itself. It is mounted anew when its workflow moves from the running
 * list to the ended one, and state held here would be lost.
 */
type RowProps = { workflow: WorkflowView; open: boolean; onPress: () => void }

const Row = ({ workflow, open, onPress }: RowProps) => {
  const { status } = workflow
  // Empty for a workflow with neither phases nor agents; the second line is then left out.
  const summary = workflowSummary(workflow)
  return (
    <li>
      <button
        type="button"
        aria-expanded={open}
        onClick={onPress}
        className="-mx-2 flex w-[calc(100%+1rem)] items-center gap-2 rounded-lg px-2 py-1.5 text-left hover:bg-muted"
      >
        {status === 'running' && <BusyDot label={WORKFLOW_COPY.running} />}
        <span className="min-w-0 flex-1">
          <span className="block truncate">{title(workflow)}</span>
          {summary && <span className="block truncate text-xs text-muted-foreground">{summary}</span>}
        </span>
        {status !== 'running' && (
          <span className={classes('text-xs', status === 'failed' ? 'text-danger' : 'text-muted-foreground')}>
            {WORKFLOW_COPY.status[status]}
          </span>
        )}
        <FoldMark open={open} className="text-muted-foreground" />
      </button>
      <Unfold open={open}>
        <div className="mt-1 mb-3 ml-1 border-l border-border pl-3">
          <WorkflowDetail workflow={workflow} />
        </div>
      </Unfold>
    </li>
  )
}
