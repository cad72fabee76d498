/*
 * Lists the running workflows of a session and remembers which one is unfolded in place. A press
 * first offers the conversation's key to the panels registered with `openWorkflows`, and the
 * details unfold here only when no panel accepts it. A workflow that stops running drops out of
 * the list together with its details.
 */
import type { SessionView } from '@pelmoria/contract'
import { useState } from 'react'
import { BusyDot, FoldMark, ScrollArea, Unfold } from '../../kit'
import { openWorkflows } from './open-workflows'
import { WORKFLOW_COPY } from './texts'
import { WorkflowDetail } from './workflow-detail'
import { title, workflowSummary } from './workflow-summary'

/**
 * The running workflows, above the message box. A click shows the details beside the chat, or here if nothing is beside
 * it.
 */
export const WorkflowCard = ({ view }: { view: SessionView }) => {
  // One id for the whole card, so at most one workflow is unfolded: opening another folds the
  // first.
  const [open, setOpen] = useState<string | null>(null)
  const running = view.workflows.filter(({ status }) => status === 'running')
  // The `useState` call has to stay above this return, because React expects the same hooks in
  // each render.
  if (running.length === 0) return null

  // The panel is asked on each press, even one that folds a row. If it accepts, the result is
  // null, which also folds whatever was unfolded here. If not, with 'a' open a press on 'b' gives
  // 'b', and a second press on 'b' gives null.
  const press = (id: string) => setOpen(openWorkflows(view.key) || open === id ? null : id)
  return (
    <div className="flex flex-col gap-1 pb-2">
      {running.map((workflow) => {
        const { id } = workflow
        const name = title(workflow)
        return (
          <div key={id}>
            <button
              type="button"
              aria-label={`${WORKFLOW_COPY.open}: ${name}`}
              aria-expanded={open === id}
              onClick={() => press(id)}
              className="flex h-8 w-full items-center gap-2 rounded-full border border-border px-3 text-sm transition-colors hover:bg-muted"
            >
              <BusyDot label={WORKFLOW_COPY.running} />
              <span className="max-w-1/2 shrink-0 truncate font-semibold">{name}</span>
              <span className="min-w-0 flex-1 truncate text-left text-muted-foreground">
                {workflowSummary(workflow)}
              </span>
              <FoldMark open={open === id} className="text-muted-foreground" />
            </button>
            <Unfold open={open === id}>
              <ScrollArea
                label={WORKFLOW_COPY.tab}
                className="mt-1 max-h-64 rounded-xl border border-border p-3"
              >
                <WorkflowDetail workflow={workflow} />
              </ScrollArea>
            </Unfold>
          </div>
        )
      })}
    </div>
  )
}
