import { useMemo } from 'react'
import type { TimelineDesk } from '../desk/timeline-desk'
import { clipById } from '../edit/clips'
import { fadeRoom, transitionRoom } from '../edit/transitions'
import type { TransitionLimits } from './selection'

/** The maximum lengths of the selected clip's transitions. Undefined if it cannot be edited. */
export const useTransitionLimits = (
  { base, sources, state }: TimelineDesk,
  editable: boolean,
): TransitionLimits | undefined => {
  const { selected } = state
  return useMemo(() => {
    const found = editable && base && selected !== undefined ? clipById(base, selected) : undefined
    if (!base || !found) return undefined
    const { id, transitionIn } = found.clip
    return {
      dissolve: found.track.kind === 'text' ? 0 : transitionRoom(base, id, 'in', 'dissolve', sources),
      fadeIn: transitionIn?.kind === 'dissolve' ? 0 : fadeRoom(base, id, 'in', sources),
      fadeOut: fadeRoom(base, id, 'out', sources),
    }
  }, [base, sources, selected, editable])
}
