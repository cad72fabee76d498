import { type DesignFrame, type FrameTransition, MAX_BUILD_STEPS, type MorphRect } from '@pelmoria/contract'

export interface Position {
  /** The index among the slides of the show. */
  index: number
  /** How many build steps are shown. */
  step: number
}

export type Direction = 1 | -1

/** The step at which all of a slide is visible. */
export const ALL = MAX_BUILD_STEPS

const SWIPE_PX = 50
const TOP_BAND = 0.15
const BACK_BAND = 0.25

const KEY_DIRECTIONS: Record<string, Direction> = {
  ArrowRight: 1,
  ' ': 1,
  PageDown: 1,
  Enter: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  PageUp: -1,
  Backspace: -1,
  ArrowUp: -1,
}

export const keyDirection = (key: string): Direction | undefined => KEY_DIRECTIONS[key]

/**
 * Moves one build step forward or back, and from a slide's last or first step to the neighbouring slide. `stepsOf`
 * returns undefined for a slide that has not reported its steps yet.
 */
export const stepper = (
  { index, step }: Position,
  count: number,
  stepsOf: (index: number) => number | undefined,
  direction: Direction,
): Position => {
  const steps = stepsOf(index) ?? 0
  if (direction === 1) {
    if (step < steps) return { index, step: step + 1 }
    return index < count - 1 ? { index: index + 1, step: 0 } : { index, step }
  }
  const shown = Math.min(step, steps)
  if (shown > 0) return { index, step: shown - 1 }
  return index > 0 ? { index: index - 1, step: stepsOf(index - 1) ?? ALL } : { index: 0, step: 0 }
}

type MovingSlide = Pick<DesignFrame, 'name' | 'width' | 'height' | 'transition'>

/** The transition of the later slide, so that going back reverses it. */
export const transitionBetween = (
  slides: readonly MovingSlide[],
  from: number,
  to: number,
): FrameTransition => slides[Math.max(from, to)]?.transition ?? 'fade'

/** The elements of `from` that `to` has too. */
const morphPairs = (from: readonly MorphRect[], to: readonly MorphRect[]): MorphRect[] =>
  from.filter(({ id }) => to.some((item) => item.id === id))

/**
 * The boxes from which shared elements move to the next slide. Only neighbouring slides of the same size share
 * elements.
 */
export const morphBetween = (
  slides: readonly MovingSlide[],
  from: number,
  to: number,
  items: ReadonlyMap<string, readonly MorphRect[]>,
): MorphRect[] => {
  const [old, next] = [slides[from], slides[to]]
  if (!old || !next || Math.abs(from - to) !== 1) return []
  if (old.width !== next.width || old.height !== next.height) return []
  return morphPairs(items.get(old.name) ?? [], items.get(next.name) ?? [])
}

type Point = { x: number; y: number }

/** The direction for a tap or a swipe, "bar" for a tap near the top edge, or null for any other touch. */
export const touchGo = (
  down: Point,
  up: Point,
  box: Point & { width: number; height: number },
): Direction | 'bar' | null => {
  const [across, along] = [Math.abs(up.x - down.x), Math.abs(up.y - down.y)]
  if (across >= SWIPE_PX && across > along) return up.x < down.x ? 1 : -1
  if (across >= SWIPE_PX || along >= SWIPE_PX) return null
  if (up.y - box.y < box.height * TOP_BAND) return 'bar'
  return up.x - box.x < box.width * BACK_BAND ? -1 : 1
}

export const elapsedText = (ms: number): string => {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  const hours = Math.floor(seconds / 3600)
  const rest = [Math.floor(seconds / 60) % 60, seconds % 60].map((part) => String(part).padStart(2, '0'))
  return (hours > 0 ? [hours, ...rest] : rest).join(':')
}

/** The slides that a show keeps loaded: two before the current one to two after it. */
export const namesAround = (slides: readonly { name: string }[], index: number): string[] =>
  slides.slice(Math.max(0, index - 2), index + 3).map(({ name }) => name)
