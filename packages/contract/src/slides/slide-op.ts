import { fields, finite } from '../common'
import type { FrameTransition } from '../design'
import { CANVAS_DECK_NAME, MAX_SLIDES, SLIDE_TRANSITIONS } from './deck'

/** A slide's file name, and the `updatedAt` that the caller last saw. */
export interface ListedSlide {
  name: string
  base: number
}

/** A person's change to a deck. With `after: null` the slide comes first; without `layout` a new slide is blank. */
export type SlideAction =
  | { kind: 'add'; after: string | null; layout?: string }
  | { kind: 'duplicate'; name: string }
  | { kind: 'delete'; name: string }
  | { kind: 'restore'; trashed: string }
  | { kind: 'hide'; name: string; hidden: boolean }
  | { kind: 'transition'; name: string; transition: FrameTransition }

/** An action with the versions it is based on. `slides` lists the whole deck. */
export type SlideOp =
  | { op: 'add'; deck: string; after: string | null; slides: ListedSlide[]; layout?: string }
  | { op: 'duplicate'; name: string; slides: ListedSlide[] }
  | { op: 'delete'; name: string; base: number }
  | { op: 'restore'; trashed: string }
  | { op: 'hide'; name: string; base: number; hidden: boolean }
  | { op: 'transition'; name: string; base: number; transition: FrameTransition }

export interface SlideMove {
  from: string
  to: string
}

export interface ReorderResult {
  /** All renames, done in one step. A renamed slide has a new `updatedAt`. */
  moved: SlideMove[]
  /** The caller's list was outdated, or the name is taken: nothing was done. */
  conflict?: true
}

export interface SlideOpResult extends ReorderResult {
  /** The slide that was created or changed; null on conflict. `moved` lists only the other slides. */
  name: string | null
  /** The slide's name in the trash, after a delete or after a restore that ended in a conflict. */
  trashed?: string
}

export const listedSlides = (slides: readonly { name: string; updatedAt: number }[]): ListedSlide[] =>
  slides.map(({ name, updatedAt }) => ({ name, base: updatedAt }))

/** Creates the operation for an action. `known` are the deck's slides as the caller last saw them. */
export const slideOpFor = (
  action: SlideAction,
  deck: string,
  known: readonly { name: string; updatedAt: number }[],
): SlideOp => {
  const versioned = (name: string) => ({
    name,
    base: known.find((slide) => slide.name === name)?.updatedAt ?? 0,
  })
  switch (action.kind) {
    case 'add': {
      const { after, layout } = action
      return { op: 'add', deck, after, slides: listedSlides(known), ...(layout !== undefined && { layout }) }
    }
    case 'duplicate':
      return { op: 'duplicate', name: action.name, slides: listedSlides(known) }
    case 'delete':
      return { op: 'delete', ...versioned(action.name) }
    case 'restore':
      return { op: 'restore', trashed: action.trashed }
    case 'hide':
      return { op: 'hide', ...versioned(action.name), hidden: action.hidden }
    case 'transition':
      return { op: 'transition', ...versioned(action.name), transition: action.transition }
  }
}

type Check = (value: unknown) => boolean

const matches =
  (form: RegExp): Check =>
  (value) =>
    typeof value === 'string' && form.test(value) && !value.includes('..')

const isName = matches(CANVAS_DECK_NAME)
const isSlideName = matches(/^(?=.{1,200}$)[^./\\][^/\\]*\.html?$/is)
const isBase: Check = (value) => finite(value) !== undefined

/** Whether the value is a record with exactly these keys, and each value passes its check. */
const hasExactly = (value: unknown, checks: Record<string, Check>): boolean => {
  const record = fields(value)
  const wanted = Object.entries(checks)
  return Object.keys(record).length === wanted.length && wanted.every(([key, check]) => check(record[key]))
}

const isListing: Check = (value) =>
  Array.isArray(value) &&
  value.length <= MAX_SLIDES &&
  value.every((entry) => hasExactly(entry, { name: isSlideName, base: isBase }))

const OP_CHECKS = new Map<unknown, Record<string, Check>>([
  ['add', { deck: isName, after: (value) => value === null || isSlideName(value), slides: isListing }],
  ['duplicate', { name: isSlideName, slides: isListing }],
  ['delete', { name: isSlideName, base: isBase }],
  ['restore', { trashed: matches(/^[0-9a-f]{12}-[^/\\]+\.html?$/i) }],
  ['hide', { name: isSlideName, base: isBase, hidden: (value) => typeof value === 'boolean' }],
  [
    'transition',
    {
      name: isSlideName,
      base: isBase,
      transition: (value) => SLIDE_TRANSITIONS.includes(value as FrameTransition),
    },
  ],
])

export const slideOpOf = (value: unknown): SlideOp | null => {
  const { op, ...rest } = fields(value)
  const checks = OP_CHECKS.get(op)
  const optional = op === 'add' && 'layout' in rest && { layout: isName }
  return checks && hasExactly(rest, { ...checks, ...optional }) ? ({ op, ...rest } as SlideOp) : null
}
