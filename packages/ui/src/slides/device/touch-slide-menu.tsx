/*
 * Offers the actions on one slide and reports the choice through `onAct` or `onMove`, without
 * changing the deck itself. One popup has two faces: the list of actions, and the list of layouts
 * while `adding` is set. Pressing an add row fixes the place of the new slide, and the layout
 * pressed next sends that place along in the `add` action.
 */
import { type DeckOutline, type DesignFrame, SLIDE_TRANSITIONS, type SlideAction } from '@pelmoria/contract'
import { type MouseEvent, useState } from 'react'
import { Button, EllipsisIcon, Menu, MenuItem, usePopup } from '../../kit'
import { EDITOR_COPY } from '../editor'
import { OffRow } from './off-row'
import { TOUCH_COPY } from './texts'

const HEADING = 'px-2.5 pt-1.5 pb-0.5 text-xs text-muted-foreground'

type Props = {
  frame: DesignFrame
  /** The name of the previous slide. A slide added above this one goes after it. */
  prev: string | undefined
  /**
   * Counts from 1, so the first slide cannot move up and the one whose number equals `count`
   * cannot move down.
   */
  number: number
  count: number
  layouts: DeckOutline['layouts']
  busy: boolean
  onAct: (action: SlideAction) => void
  /**
   * -1 moves the slide towards the start, 1 towards the end.
   */
  onMove: (by: -1 | 1) => void
}

/** The current slide's menu with its button. Adding a slide turns the menu into a list of layouts. */
export const TouchSlideMenu = ({ frame, prev, number, count, layouts, busy, onAct, onMove }: Props) => {
  const popup = usePopup('menu')
  // A null `after` means that no slide comes before the new one, as when adding above the first
  // slide.
  const [adding, setAdding] = useState<{ label: string; after: string | null }>()
  // Resets during rendering, however the popup was closed, so that the next opening starts with
  // the actions. The check of `adding` keeps this from rendering again without end.
  if (adding && !popup.open) setAdding(undefined)
  const { name, hidden } = frame
  const label = TOUCH_COPY.slideMenuOf(number)

  // `busy` blocks each of these rows, and `disabled` adds a reason of the row's own.
  const row = (text: string, onClick: (event: MouseEvent) => void, disabled = false) => (
    <MenuItem disabled={busy || disabled} onClick={onClick}>
      {text}
    </MenuItem>
  )
  // Called while rendering to make the click handler for one place. If the popup closed on that
  // click, the reset above would drop the place before a layout could be picked.
  const pickLayout = (label: string, after: string | null) => (event: MouseEvent) => {
    event.preventDefault() // keeps the menu open
    setAdding({ label, after })
  }

  return (
    <>
      <Button
        {...popup.button}
        variant="ghost"
        size="sm"
        aria-label={`${TOUCH_COPY.slideMenu} · ${label}`}
        title={label}
        data-slide-menu-toggle
      >
        {TOUCH_COPY.slideMenu}
        <EllipsisIcon size={14} />
      </Button>
      <Menu popup={popup} label={adding?.label ?? label} className="max-h-[80dvh]">
        {adding ? (
          <fieldset>
            <legend className={HEADING}>{adding.label}</legend>
            <MenuItem autoFocus disabled={busy} onClick={() => onAct({ kind: 'add', after: adding.after })}>
              {EDITOR_COPY.blank}
            </MenuItem>
            {layouts.map(({ name: layout, label }) => (
              <MenuItem
                key={layout}
                disabled={busy}
                onClick={() => onAct({ kind: 'add', after: adding.after, layout })}
              >
                {label || layout}
              </MenuItem>
            ))}
          </fieldset>
        ) : (
          <>
            {row(EDITOR_COPY.addAbove, pickLayout(EDITOR_COPY.pickAbove, prev ?? null))}
            {row(EDITOR_COPY.addBelow, pickLayout(EDITOR_COPY.pickBelow, name))}
            {row(EDITOR_COPY.duplicate, () => onAct({ kind: 'duplicate', name }))}
            {row(hidden ? EDITOR_COPY.show : EDITOR_COPY.hide, () =>
              onAct({ kind: 'hide', name, hidden: !hidden }),
            )}
            {row(TOUCH_COPY.moveUp, () => onMove(-1), number === 1)}
            {row(TOUCH_COPY.moveDown, () => onMove(1), number === count)}
            <OffRow label={TOUCH_COPY.dragPc} hint={TOUCH_COPY.pcOnly} />
            <hr />
            <fieldset>
              <legend className={HEADING}>{EDITOR_COPY.transition}</legend>
              {SLIDE_TRANSITIONS.map((transition) => {
                // A slide without a transition of its own counts as 'fade'. Pressing the checked
                // row sends nothing, which spares the deck a write that changes nothing.
                const checked = transition === (frame.transition ?? 'fade')
                return (
                  <MenuItem
                    key={transition}
                    checked={checked}
                    disabled={busy}
                    onClick={() => checked || onAct({ kind: 'transition', name, transition })}
                  >
                    {EDITOR_COPY.transitions[transition]}
                  </MenuItem>
                )
              })}
            </fieldset>
            <hr />
            <MenuItem className="text-danger" disabled={busy} onClick={() => onAct({ kind: 'delete', name })}>
              {EDITOR_COPY.remove}
            </MenuItem>
          </>
        )}
      </Menu>
    </>
  )
}
