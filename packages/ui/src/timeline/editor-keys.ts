import type { KeyboardEvent } from 'react'
import type { Playhead } from './desk/playhead'
import type { TimelineDesk } from './desk/timeline-desk'
import { clipsAt } from './edit/clips'
import { removeClip, splitClip } from './edit/move-and-cut'

/** The letter of a key on a Latin keyboard, also while a Korean layout is active. */
const letterOf = ({ key, code }: KeyboardEvent): string => {
  const letter = /^[a-z]$/i.test(key) ? key : (/^Key([A-Z])$/.exec(code)?.[1] ?? key)
  return letter.length === 1 ? letter.toUpperCase() : letter
}

/** Splits the selected clip at the play head, or else every clip there, as one undo step. */
const splitHere = (desk: TimelineDesk, time: number): void => {
  const { base, state } = desk
  if (!base) return
  const ids = state.selected === undefined ? clipsAt(base, time).map(({ id }) => id) : [state.selected]
  let timeline = base
  for (const id of ids) {
    const result = splitClip(timeline, id, time)
    if (!result.ok) return void desk.apply(result)
    timeline = result.timeline
  }
  if (ids.length > 0) desk.apply({ ok: true, timeline })
}

/** The editor's keyboard shortcuts. Controls that handle keys themselves do not pass them on. */
export const editorKeys = (desk: TimelineDesk, playhead: Playhead, editable: boolean) => {
  const actionOf = (event: KeyboardEvent): (() => void) | undefined => {
    const { selected } = desk.state
    const letter = letterOf(event)
    if (event.metaKey || event.ctrlKey) {
      if (!editable) return undefined
      if (letter === 'Y' && event.ctrlKey) return desk.redo
      if (letter !== 'Z') return undefined
      return event.shiftKey ? desk.redo : desk.undo
    }
    const frames = event.shiftKey ? Math.round(playhead.fps) : 1
    switch (letter) {
      case ' ':
        return event.repeat ? () => {} : playhead.toggle
      case 'K':
        return playhead.pause
      case 'L':
        return playhead.play
      case 'J':
        return () => playhead.goTo(playhead.state.time - 1)
      case 'ArrowLeft':
        return event.altKey ? undefined : () => playhead.step(-frames)
      case 'ArrowRight':
        return event.altKey ? undefined : () => playhead.step(frames)
      case 'Home':
        return () => playhead.seek(0)
      case 'End':
        return () => playhead.seek(playhead.length)
      case 'S':
        return editable ? () => splitHere(desk, playhead.state.time) : undefined
      case 'Delete':
      case 'Backspace':
        return editable && selected !== undefined ? () => removeSelected(desk, selected) : undefined
      default:
        return undefined
    }
  }
  return (event: KeyboardEvent): void => {
    if (event.defaultPrevented || (event.target as Element).matches('input, select, textarea')) return
    const act = actionOf(event)
    if (!act) return
    event.preventDefault()
    act()
  }
}

const removeSelected = (desk: TimelineDesk, selected: string): void => {
  const { base } = desk
  if (!base) return
  desk.apply(removeClip(base, selected))
  desk.select(undefined)
}
