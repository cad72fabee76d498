import { useState } from 'react'
import { motionOk, useNarrower, useTimeout } from '../kit'
import { useStored } from './use-stored'

/** Ends the animation if the browser has skipped it, since no "transitionend" arrives then. */
const MORPH_FALLBACK_MS = 700

/** Below this width the wide bar leaves too little room for a chat. */
const NARROW = 768

const useSidebarCollapsed = () =>
  useStored(
    'pelmoria.sidebar.collapsed',
    (text) => text === '1',
    (value) => (value ? '1' : '0'),
  )

/**
 * Whether the sidebar is folded into its slim form, and the animation between the two forms. In a narrow window it is
 * folded unless the person unfolds it for a moment; the saved choice applies to wide windows only.
 */
export const useFold = (collapsible: boolean) => {
  const narrow = useNarrower(NARROW)
  const saved = useSidebarCollapsed()
  const [foldedWhileNarrow, setFoldedWhileNarrow] = useState(true)
  if (!narrow && !foldedWhileNarrow) setFoldedWhileNarrow(true)
  const [folded, setFolded] = narrow ? [foldedWhileNarrow, setFoldedWhileNarrow] : saved
  /** True while an animation folds the sidebar, false while one unfolds it. */
  const [goal, setGoal] = useState<boolean | null>(null)
  const [hasMoved, setHasMoved] = useState(false)

  /** Sets the form without an animation, and ends a running one. */
  const setFoldedNow = (next: boolean) => {
    setGoal(null)
    setFolded(next)
  }
  const finishAnimation = () => {
    if (goal === null) return
    setFoldedNow(goal)
    setHasMoved(true)
  }
  const animateTo = (next: boolean) => (motionOk() ? setGoal(next) : setFoldedNow(next))

  useTimeout(finishAnimation, MORPH_FALLBACK_MS, goal !== null && (goal ? 'folding' : 'unfolding'))

  return {
    folded: collapsible && folded,
    /** The form that is shown, or that the running animation leads to. */
    slim: collapsible && (goal ?? folded),
    moving: goal !== null,
    /** True after the first animation. From then on, new content fades in. */
    hasMoved,
    finishAnimation,
    fold: () => animateTo(true),
    unfold: () => animateTo(false),
    unfoldAtOnce: () => setFoldedNow(false),
    foldIfNarrow: () => setFoldedWhileNarrow(true),
  }
}
