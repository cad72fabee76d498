/*
 * Shows one shared tooltip for a group of buttons. The handlers sit on the container and find the
 * button through the event's target; the tip is then placed relative to that container.
 */
import { type PointerEvent, type SyntheticEvent, useState } from 'react'

/** Tells the name of a button without visible words beside it, for the positioned element that gets `tipProps`. */
export const useTip = () => {
  const [shown, setShown] = useState<{ name: string; left: number; top: number } | null>(null)

  const show = ({ currentTarget, target }: SyntheticEvent) => {
    const button = (target as Element).closest('button')
    // Over a gap between buttons the last tip stays; leaving the container hides it.
    if (!button) return
    const place = button.getBoundingClientRect()
    const frame = currentTarget.getBoundingClientRect()
    // With a button at right 52, top 100, height 40 and a container at left 8, top 20, the tip
    // gets left 58 and top 100, the button's middle; the `-translate-y-1/2` class centres it
    // there.
    setShown({
      name: button.ariaLabel ?? '',
      left: place.right - frame.left + 14,
      top: place.top - frame.top + place.height / 2,
    })
  }
  const hide = () => setShown(null)

  return {
    tipProps: {
      onPointerOver: (event: PointerEvent) => event.pointerType === 'touch' || show(event),
      onPointerLeave: hide,
      onFocus: show,
      onBlur: hide,
      onClick: hide,
    },
    tip: shown && (
      <span
        aria-hidden="true"
        style={{ left: shown.left, top: shown.top }}
        className="pointer-events-none absolute z-30 flex h-7 -translate-y-1/2 items-center rounded-lg border border-border bg-background px-2.5 text-xs font-medium whitespace-nowrap shadow-float"
      >
        {shown.name}
      </span>
    ),
  }
}
