/*
 * Small marks for a workflow's row: the agents' running mark with a label of its own, and a
 * chevron.
 */
import { ChevronRightIcon, classes } from '../../kit'
import { UI } from '../../texts'
import { AgentStateMark } from './workflow-detail'

/** Says that the workflow is at work. */
export const RunningMark = () => (
  <span role="img" aria-label={UI.workflow.running} className="flex">
    <AgentStateMark state="running" />
  </span>
)

/**
 * One icon is turned rather than swapped for another, so that the change can be animated.
 */
export const OpenMark = ({ open }: { open: boolean }) => (
  <ChevronRightIcon
    size={14}
    className={classes('shrink-0 text-muted-foreground transition-transform', open && 'rotate-90')}
  />
)
