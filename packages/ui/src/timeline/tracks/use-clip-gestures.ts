import { type EditResult, secondsOf, type Timeline } from '@pelmoria/contract'
import { type KeyboardEvent, type MouseEvent, type PointerEvent, useRef } from 'react'
import { isByKey } from '../../kit'
import { ARROWS } from '../../kit/arrows'
import type { Playhead } from '../desk/playhead'
import type { TimelineDesk } from '../desk/timeline-desk'
import { clipById, trackRows } from '../edit/clips'
import { moveClip } from '../edit/move-and-cut'
import type { Lane } from './lane'

/** A press may move this many pixels before it counts as a drag. */
const DEAD_ZONE = 4

interface Move {
  clip: string
  /** Where the pointer was pressed, and the clip's start then. */
  x: number
  y: number
  at: number
  moved: boolean
}

const clipAt = (target: EventTarget): string | undefined =>
  (target as Element).closest<HTMLElement>('[data-clip]')?.dataset.clip

/**
 * Presses, drags and keys on clips. The element around all tracks handles them, since a clip that is dragged to another
 * track becomes a new element there.
 */
export const useClipGestures = (desk: TimelineDesk, playhead: Playhead, lane: Lane, editable: boolean) => {
  const move = useRef<Move>(undefined)
  /** Set after a drag, so that the click that ends it selects nothing. */
  const hasJustDropped = useRef(false)

  const resultOfMove = (
    { clip, x, at }: Move,
    { clientX, clientY }: PointerEvent,
  ): EditResult | undefined => {
    const { base } = desk
    const found = base && clipById(base, clip)
    if (!found) return undefined
    const track = lane.trackAtY(clientY, found.track.kind) ?? found.track.id
    return moveClip(base, clip, track, at + (clientX - x) / lane.pps)
  }

  return {
    onPointerDown(event: PointerEvent) {
      move.current = undefined
      hasJustDropped.current = false
      if (event.button !== 0 || !event.isPrimary) return
      const { base } = desk
      const clip = clipAt(event.target)
      if (clip === undefined) {
        if (!(event.target as Element).closest('[data-lane]')) return
        desk.select(undefined)
        playhead.goTo(lane.secondsAtX(event.clientX))
      } else if (editable && base) {
        const at = clipById(base, clip)?.clip.at
        if (at !== undefined) move.current = { clip, x: event.clientX, y: event.clientY, at, moved: false }
      }
    },

    onPointerMove(event: PointerEvent) {
      const held = move.current
      if (!held || !event.isPrimary) return
      if (event.buttons === 0) {
        move.current = undefined // released elsewhere
        return
      }
      if (!held.moved) {
        if (Math.hypot(event.clientX - held.x, event.clientY - held.y) <= DEAD_ZONE) return
        held.moved = true
        event.currentTarget.setPointerCapture(event.pointerId)
      }
      const result = resultOfMove(held, event)
      desk.preview(result?.ok ? result.timeline : undefined)
    },

    onPointerUp(event: PointerEvent) {
      const held = move.current
      move.current = undefined
      if (!held?.moved) return
      hasJustDropped.current = true
      const result = resultOfMove(held, event)
      if (result) desk.apply(result)
      else desk.preview(undefined)
    },

    onPointerCancel() {
      move.current = undefined
      desk.preview(undefined)
    },

    onClick(event: MouseEvent) {
      const clip = clipAt(event.target)
      if (clip !== undefined && (isByKey() || !hasJustDropped.current))
        desk.select(desk.state.selected === clip ? undefined : clip)
    },

    onKeyDown(event: KeyboardEvent) {
      const clip = clipAt(event.target)
      const { base } = desk
      if (clip === undefined || !base || !editable || !event.altKey) return
      const result = nudged(base, clip, event)
      if (!result) return
      event.preventDefault()
      event.stopPropagation()
      desk.apply(result)
    },
  }
}

/** Moves a clip by a frame, by a second, or to the next track of its kind. */
const nudged = (
  timeline: Timeline,
  id: string,
  { key, shiftKey }: { key: string; shiftKey: boolean },
): EditResult | undefined => {
  const arrow = ARROWS.get(key)
  const found = clipById(timeline, id)
  if (!arrow || !found) return undefined
  const rows = trackRows(timeline).filter(({ kind }) => kind === found.track.kind)
  const track = rows[rows.indexOf(found.track) + arrow[1]]
  const step = shiftKey ? 1 : secondsOf(1, timeline.fps)
  return track && moveClip(timeline, id, track.id, found.clip.at + arrow[0] * step)
}
