import { type ReactNode, type TransitionEvent, useState } from 'react'
import { motionOk } from './motion'
import { useTimeout } from './use-timer'

const UNFOLD_OUT_MS = 600

/** Shows its children while open, and animates opening and closing. */
export const Unfold = ({ open, children }: { open: boolean; children: ReactNode }) => {
  const [state, setState] = useState<{ open: boolean; phase: 'still' | 'in' | 'out' }>({
    open,
    phase: 'still',
  })
  if (state.open !== open) setState({ open, phase: motionOk() ? (open ? 'in' : 'out') : 'still' })
  const { phase } = state
  const endAnimation = () => setState((now) => ({ ...now, phase: 'still' }))

  // An animation that the browser skips, as in a hidden part of the page, fires no "transitionend".
  useTimeout(endAnimation, UNFOLD_OUT_MS, phase !== 'still' && phase)

  if (!open && phase !== 'out') return null
  const handleTransitionEnd = (event: TransitionEvent) => {
    if (event.target === event.currentTarget && event.propertyName === 'grid-template-rows') endAnimation()
  }
  return (
    <div className="unfold" data-unfold={phase} inert={phase === 'out'} onTransitionEnd={handleTransitionEnd}>
      <div>{children}</div>
    </div>
  )
}
