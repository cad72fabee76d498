import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { type GuideApp, logGuide } from '../guide-log'
import { guideResets, markGuideSeen, shouldShowGuide, useGuideState } from '../guide-state'
import type { TourStepId } from '../texts'
import { boxOf, findGuideTarget, guideTargets, same } from './guide-target'
import type { Rect } from './place-bubble'

export interface TourStep {
  id: TourStepId
  /** The `data-guide` value of the element that the step points at. */
  target: string
  /** Shows the step only in the desktop application, or only in the web app. */
  only?: GuideApp
}

/** How often the tour looks for an element to point at, and for changes of the current one. */
const IDLE_MS = 1500
const FOLLOW_MS = 150
const APPROVAL = 'approval-card'

interface Found {
  id: TourStepId
  box: Rect
  /** The approval cards on screen, which the bubble must not cover. */
  avoid: Rect[]
}

const isSameFound = (a: Found | undefined, b: Found | undefined): boolean =>
  a === b ||
  (a?.id === b?.id &&
    same(a?.box, b?.box) &&
    a?.avoid.length === b?.avoid.length &&
    (a?.avoid.every((box, i) => same(box, b?.avoid[i])) ?? true))

const seenId = (step: TourStep): string => `tour:${step.id}`

/**
 * The first unseen step whose element is on screen. While an approval is pending, only the step for its card counts.
 */
const findStep = (pending: readonly TourStep[]): Found | undefined => {
  const avoid = guideTargets(APPROVAL).map(boxOf)
  for (const { id, target } of pending) {
    const element = avoid.length > 0 && target !== APPROVAL ? undefined : findGuideTarget(target)
    if (element) return { id, box: boxOf(element), avoid }
  }
  return undefined
}

/** The tour's current step and its position, with functions that continue or skip the tour. */
export const useTour = (given: readonly TourStep[], app: GuideApp) => {
  const state = useGuideState()
  const on = shouldShowGuide('tour', state)
  const steps = given.filter(({ only }) => only === undefined || only === app)
  const pending = steps.filter((step) => shouldShowGuide(seenId(step), state))
  const [found, setFound] = useState<Found>()
  const logged = useRef({ resets: guideResets(), ids: new Set<string>() })

  /** Updates the step on screen. Returns the time until the next search. */
  const search = useEffectEvent((): number => {
    const next = findStep(pending)
    setFound((last) => (isSameFound(last, next) ? last : next))
    if (!next) return IDLE_MS
    if (logged.current.resets !== guideResets()) logged.current = { resets: guideResets(), ids: new Set() }
    if (!logged.current.ids.has(next.id)) {
      logged.current.ids.add(next.id)
      log(next.id, 'shown')
    }
    return FOLLOW_MS
  })

  const positionOf = (id: string): number => steps.findIndex((step) => step.id === id)
  const log = (id: TourStepId, action: 'shown' | 'next' | 'done' | 'skipped'): void =>
    logGuide({ guide: 'tour', id, step: positionOf(id), action })

  const pendingIds = pending.map(({ id }) => id).join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of the open steps starts the search over
  useEffect(() => {
    if (!on || pendingIds === '') return setFound(undefined)
    let timer: ReturnType<typeof setTimeout>
    const poll = () => {
      timer = setTimeout(poll, search())
    }
    poll()
    return () => clearTimeout(timer)
  }, [on, pendingIds, app])

  const total = steps.length
  useEffect(() => {
    if (!on || total === 0 || pendingIds !== '') return
    markGuideSeen('tour')
    logGuide({ guide: 'tour', id: 'end', step: total, action: 'done' })
  }, [on, pendingIds, total])

  const step = on ? pending.find(({ id }) => id === found?.id) : undefined
  const last = pending.length === 1
  return {
    shown: step && found && { ...found, position: positionOf(step.id), total, last },
    next: () => {
      if (!step) return
      log(step.id, last ? 'done' : 'next')
      markGuideSeen(seenId(step))
    },
    skip: () => {
      if (!step) return
      log(step.id, 'skipped')
      markGuideSeen('tour')
    },
  }
}
