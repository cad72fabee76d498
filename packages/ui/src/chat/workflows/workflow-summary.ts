import type { WorkflowAgent, WorkflowView } from '@pelmoria/contract'
import { WORKFLOW_COPY } from './texts'

const FINISHED: readonly WorkflowAgent['state'][] = ['done', 'failed', 'stopped']

const finished = ({ state }: WorkflowAgent): boolean => FINISHED.includes(state)

/** The workflow's title. */
export const title = ({ name, description, id }: WorkflowView): string => name || description || id

/** The index of the current phase; undefined if the workflow has no phases. */
const currentPhase = ({ phases, agents }: WorkflowView): number | undefined => {
  if (phases.length === 0) return undefined
  const inPhases = agents.filter(({ phase }) => phase !== null)
  const atWork = inPhases.find((agent) => !finished(agent))
  return atWork?.phase ?? Math.max(0, ...inPhases.map(({ phase }) => phase ?? 0))
}

/** The progress of a workflow in one line. */
export const workflowSummary = (workflow: WorkflowView): string => {
  const { phases, agents } = workflow
  const phase = currentPhase(workflow)
  return [
    phase !== undefined && WORKFLOW_COPY.phase(phase + 1, phases.length, phases[phase]?.title ?? ''),
    agents.length > 0 && WORKFLOW_COPY.agents(agents.filter(finished).length, agents.length),
  ]
    .filter(Boolean)
    .join(' · ')
}
