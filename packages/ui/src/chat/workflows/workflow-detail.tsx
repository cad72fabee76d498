/*
 * Groups the agents of a workflow by matching the `phase` of each to the index of a phase, with a
 * last section for agents that belong to no listed phase. Each section turns its agents into rows,
 * where the state decides the mark, the wording and the colour. The mark is exported, so its look
 * for a running agent can be shared with other views.
 */
import type { WorkflowAgent, WorkflowView } from '@pelmoria/contract'
import { BusyDot, classes, tooltip } from '../../kit'
import { WORKFLOW_COPY } from './texts'

/** The agents of a workflow, phase by phase. */
export const WorkflowDetail = ({ workflow }: { workflow: WorkflowView }) => {
  const { name, description, phases, agents } = workflow
  // `phase` counts from zero: with three phases, 0 to 2 have a section of their own, while 3 or
  // null ends up here. Without this list such agents would not be shown at all.
  const outside = agents.filter(({ phase }) => phase === null || phase >= phases.length)
  return (
    <div className="flex flex-col gap-3 text-sm">
      {description && description !== name && <p className="text-xs text-muted-foreground">{description}</p>}
      {phases.map(({ title }, index) => (
        <Phase
          // biome-ignore lint/suspicious/noArrayIndexKey: a phase is known by its place
          key={index}
          heading={`${index + 1}. ${title}`}
          agents={agents.filter(({ phase }) => phase === index)}
        />
      ))}
      {outside.length > 0 && <Phase heading={WORKFLOW_COPY.outside} agents={outside} />}
    </div>
  )
}

/**
 * A phase without agents still shows its heading above an empty list, so the numbering has no
 * gaps.
 */
const Phase = ({ heading, agents }: { heading: string; agents: WorkflowAgent[] }) => (
  <section>
    <h4 className="text-xs font-medium">{heading}</h4>
    <ul>
      {agents.map((agent, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: agents have no other name that is theirs alone
        <AgentRow key={index} agent={agent} />
      ))}
    </ul>
  </section>
)

const AgentRow = ({ agent: { label, state, model, result } }: { agent: WorkflowAgent }) => (
  <li {...tooltip(model)} className="mt-1.5">
    <p className="flex items-center gap-2">
      <AgentStateMark state={state} />
      <span className="min-w-0 flex-1 truncate">{label}</span>
      <span className={classes('text-xs', state === 'failed' ? 'text-danger' : 'text-muted-foreground')}>
        {WORKFLOW_COPY.agent[state]}
      </span>
    </p>
    {result && <p className="truncate pl-4 text-xs text-muted-foreground">{result}</p>}
  </li>
)

/**
 * `running` has no entry because `AgentStateMark` handles it before the lookup. Any further state
 * needs one, or its dot has no colour.
 */
const MARKS = {
  waiting: 'bg-muted-foreground/40',
  done: 'bg-success',
  failed: 'bg-danger',
  stopped: 'bg-muted-foreground/40',
}

/**
 * The dot is hidden from screen readers, since `AgentRow` writes the state in words beside it.
 */
const AgentStateMark = ({ state }: Pick<WorkflowAgent, 'state'>) =>
  state === 'running' ? (
    <BusyDot />
  ) : (
    <span aria-hidden="true" className={classes('size-2 shrink-0 rounded-full', MARKS[state])} />
  )
