import { type EditResult, secondsOf } from '@pelmoria/contract'
import { type CSSProperties, type KeyboardEvent, useRef } from 'react'
import { toHundredths } from '../display'
import type { Selection } from './selection'

type Props = Pick<Selection, 'desk' | 'lane' | 'base'> & {
  label: string
  /** In seconds. */
  value: number
  max: number
  /** The value in words, for screen readers. */
  text: string
  /** Returns the timeline with another value. */
  edit: (value: number) => EditResult
  /** Further keys, with the value that each of them sets. */
  keys?: Readonly<Record<string, number>>
  /** Dragging to the right decreases the value. */
  mirrored?: boolean
  className: string
  style?: CSSProperties
}

const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 }

/** A handle for one time value of the selected clip. It can be dragged, or changed with the arrow keys. */
export const Grip = ({
  desk,
  lane,
  base,
  label,
  value,
  max,
  text,
  edit,
  keys,
  mirrored,
  className,
  style,
}: Props) => {
  /** The value and the pointer's position at the start of the drag. */
  const press = useRef<{ x: number; value: number }>(undefined)
  const valueAt = (x: number): number => {
    const { x: startX, value: startValue } = press.current ?? { x, value }
    return startValue + (mirrored ? startX - x : x - startX) / lane.pps
  }

  const keyDown = (event: KeyboardEvent) => {
    const step = STEPS[event.key]
    const to = step ? value + step * (event.shiftKey ? 1 : secondsOf(1, base.fps)) : keys?.[event.key]
    if (to === undefined || event.altKey) return
    event.preventDefault()
    event.stopPropagation()
    desk.apply(edit(to))
  }
  return (
    <div
      className={className}
      style={style}
      role="slider"
      tabIndex={0}
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={toHundredths(max)}
      aria-valuenow={toHundredths(value)}
      aria-valuetext={text}
      onKeyDown={keyDown}
      onClick={(event) => event.stopPropagation()} // a click on the track's background would clear the selection
      onPointerDown={(event) => {
        event.stopPropagation() // or the clip would move along
        if (event.button !== 0 || !event.isPrimary) return
        event.currentTarget.setPointerCapture(event.pointerId)
        press.current = { x: event.clientX, value }
      }}
      onPointerMove={({ clientX }) => {
        if (!press.current) return
        const result = edit(valueAt(clientX))
        desk.preview(result.ok ? result.timeline : undefined)
      }}
      onPointerUp={({ clientX }) => {
        if (!press.current) return
        const result = clientX === press.current.x ? undefined : edit(valueAt(clientX))
        press.current = undefined
        if (result) desk.apply(result)
        else desk.preview(undefined)
      }}
      onPointerCancel={() => {
        press.current = undefined
        desk.preview(undefined)
      }}
    />
  )
}
