/*
 * Keeps two bounded stacks of whole timelines, newest last. A step takes the newest entry of one
 * stack and puts the current timeline on the other, so the opposite step can return to it.
 */
import type { Timeline } from '@pelmoria/contract'

const MAX_STEPS = 50

export interface UndoSteps {
  undo: readonly Timeline[]
  redo: readonly Timeline[]
}

/**
 * Beyond 50 entries the oldest one is dropped.
 */
const pushed = (stack: readonly Timeline[], timeline: Timeline): Timeline[] =>
  [...stack, timeline].slice(-MAX_STEPS)

/** Adds an undo step after an edit of `before`, and removes all redo steps. */
export const withStep = ({ undo }: UndoSteps, before: Timeline): UndoSteps => ({
  undo: pushed(undo, before),
  redo: [],
})

interface Step {
  timeline: Timeline
  steps: UndoSteps
}

export const stepBack = ({ undo, redo }: UndoSteps, now: Timeline): Step | undefined => {
  const timeline = undo.at(-1)
  // With nothing to undo, the result is undefined and `now` is not stored.
  return timeline && { timeline, steps: { undo: undo.slice(0, -1), redo: pushed(redo, now) } }
}

export const stepForward = ({ undo, redo }: UndoSteps, now: Timeline): Step | undefined => {
  const timeline = redo.at(-1)
  return timeline && { timeline, steps: { undo: pushed(undo, now), redo: redo.slice(0, -1) } }
}
