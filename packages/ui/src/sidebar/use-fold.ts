import { useEffect, useState } from 'react'
import { motionOk } from '../kit'
import { useStored } from './use-stored'

/** A browser that skips the movement reports no end of it. */
const MORPH_FALLBACK_MS = 700

const useSidebarCollapsed = () =>
  useStored(
    'pelmoria.sidebar.collapsed',
    (text) => text === '1',
    (value) => (value ? '1' : '0'),
  )

/** Whether the sidebar is folded into its slim form, and the movement between the two forms. */
export const useFold = () => {
  const [folded, setFolded] = useSidebarCollapsed()
  /** The form that the movement under way leads to. */
  const [goal, setGoal] = useState<boolean | null>(null)
  const [landed, setLanded] = useState(false)

  const become = (next: boolean) => {
    setGoal(null)
    setFolded(next)
  }
  const land = () => {
    if (goal === null) return
    become(goal)
    setLanded(true)
  }
  const start = (next: boolean) => (motionOk() ? setGoal(next) : become(next))

  // biome-ignore lint/correctness/useExhaustiveDependencies: one limit for each movement
  useEffect(() => {
    if (goal === null) return
    const limit = setTimeout(land, MORPH_FALLBACK_MS)
    return () => clearTimeout(limit)
  }, [goal])

  return {
    folded,
    /** The form that the sidebar takes on. */
    slim: goal ?? folded,
    moving: goal !== null,
    /** Something has moved, and what is drawn next comes in softly. */
    landed,
    land,
    fold: () => start(true),
    unfold: () => start(false),
    unfoldAtOnce: () => become(false),
  }
}
