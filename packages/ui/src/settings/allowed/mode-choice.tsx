/*
 * Draws the approval modes as a radio group in which moving and choosing are separate. The parent
 * owns the chosen mode: a radio reports its mode through onChoose, and the tick follows when
 * chosen changes. Key presses bubble up to the group, where one handler moves the focus.
 */
import { APPROVAL_MODES, type ApprovalMode } from '@pelmoria/contract'
import { type KeyboardEvent, useId } from 'react'
import { tickClass } from '../../kit'
import { ALLOWED_COPY } from './texts'

type Props = {
  /** Undefined until the mode is known. Nothing can be chosen then. */
  chosen?: ApprovalMode
  onChoose: (mode: ApprovalMode) => void
}

/**
 * Both axes work, as in a native radio group: down and right go forward, up and left go back.
 */
const STEPS = new Map([
  ['ArrowDown', 1],
  ['ArrowRight', 1],
  ['ArrowUp', -1],
  ['ArrowLeft', -1],
])

/**
 * Arrow keys only move the focus, and Space chooses. Otherwise a person who reads through the choices could allow
 * everything on the way.
 */
const moveFocus = (event: KeyboardEvent<HTMLElement>) => {
  const step = STEPS.get(event.key)
  // No step is 0, so this leaves only for keys that are not in the map. Space and Tab therefore
  // keep their normal effect.
  if (!step) return
  // Without this the browser would also select the radio that the arrow key reaches.
  event.preventDefault()
  const radios = [...event.currentTarget.querySelectorAll('input')]
  const at = radios.indexOf(event.target as HTMLInputElement)
  // Wraps at both ends. With three radios, going down from index 2 gives 3 % 3 = 0, the first.
  // Going up from 0 gives -1, which at() reads as the last.
  radios.at((at + step) % radios.length)?.focus()
}

export const ModeChoice = ({ chosen, onChoose }: Props) => {
  // One generated id names the radio group and prefixes the ids of the hints, so two groups on a
  // page do not collide.
  const group = useId()
  return (
    <div
      role="radiogroup"
      aria-label={ALLOWED_COPY.section}
      onKeyDown={moveFocus}
      className="divide-y overflow-hidden rounded-xl border"
    >
      {APPROVAL_MODES.map((mode) => (
        <label
          key={mode}
          className="flex cursor-pointer gap-3 px-4 py-3 text-sm transition-colors hover:bg-muted/60 has-checked:bg-muted/60"
        >
          <input
            type="radio"
            name={group}
            aria-label={ALLOWED_COPY.modes[mode].label}
            aria-describedby={group + mode}
            checked={mode === chosen}
            disabled={chosen === undefined}
            onChange={() => onChoose(mode)}
            className={tickClass('mt-0.5')}
          />
          <span>
            <span className="block font-medium">{ALLOWED_COPY.modes[mode].label}</span>
            <span id={group + mode} className="block text-muted-foreground">
              {ALLOWED_COPY.modes[mode].hint}
            </span>
          </span>
        </label>
      ))}
    </div>
  )
}
