import type { SelectionItem } from '@pelmoria/contract'
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import {
  Button,
  type ButtonProps,
  blurOnWheel,
  classes,
  fieldClass,
  foreignFrameHasFocus,
  leavesWindow,
  tooltip,
} from '../../kit'
import type { ThemeVar } from '../source'
import { rounded } from './edit-builders'
import { PROPS_COPY } from './texts'

type RowProps = { label: string; hint?: string; children: ReactNode }

export const Row = ({ label, hint, children }: RowProps) => (
  <fieldset className="min-w-0 space-y-1.5">
    <legend {...tooltip(hint)} className="text-xs font-semibold">
      {label}
    </legend>
    {children}
  </fieldset>
)

export const Note = ({ children }: { children: ReactNode }) => (
  <p className="text-xs text-muted-foreground">{children}</p>
)

interface NumFieldProps {
  label: string
  /** For a field that its row names already. */
  hideLabel?: boolean
  value: number | undefined
  step?: number
  disabled?: boolean
  /** The selected elements as last measured. The number applies to them. */
  items: readonly SelectionItem[]
  busy: boolean
  /** Returns whether the number was accepted. If not, it is called again once `busy` has ended. */
  onCommit(value: number): boolean
}

/** Sends its number on Enter and when it loses the focus. */
export const NumField = (props: NumFieldProps) => {
  const { label, hideLabel, value, step = 1, disabled, items, busy, onCommit } = props
  const shown = value === undefined ? '' : String(rounded(value, 3))
  /**
   * `sentFor` are the items for which the number was sent. The typed text stays until they have been measured again.
   */
  const [typed, setTyped] = useState<{ text: string; sentFor?: typeof items }>()
  const [waits, setWaits] = useState(false)
  if (typed?.sentFor && typed.sentFor !== items) setTyped(undefined)

  const commit = () => {
    setWaits(false)
    if (!typed) return
    const number = typed.text.trim() ? Number(typed.text) : Number.NaN
    const isNew = Number.isFinite(number) && String(number) !== shown && !typed.sentFor
    if (!isNew) setTyped(undefined)
    else if (onCommit(number)) setTyped({ text: typed.text, sentFor: items })
    else setWaits(true)
  }
  const commitLate = useEffectEvent(() => {
    // The person has gone back to the slide, and may have selected another element there.
    if (foreignFrameHasFocus()) setTyped(undefined)
    else commit()
  })
  useEffect(() => {
    if (waits && !busy) commitLate()
  }, [waits, busy])
  const keyDown = (event: KeyboardEvent) => {
    if (event.key === 'Enter') commit()
    else if (event.key === 'Escape') setTyped(undefined)
  }
  return (
    <label className="flex min-w-0 items-center gap-1.5 text-xs text-muted-foreground">
      <span className={hideLabel ? 'sr-only' : 'min-w-3.5 shrink-0'}>{label}</span>
      <input
        {...blurOnWheel}
        type="number"
        inputMode="decimal"
        step={step}
        disabled={disabled}
        placeholder={PROPS_COPY.mixed}
        value={typed?.text ?? shown}
        onChange={({ target }) => {
          setTyped({ text: target.value })
          setWaits(false)
        }}
        onKeyDown={keyDown}
        data-saves-on-leave
        onBlur={(event) => leavesWindow(event) || commit()}
        className={fieldClass('min-w-0 pr-1 tabular-nums')}
      />
    </label>
  )
}

type EditButtonProps = ButtonProps & {
  busy: boolean
  /** Returns whether the change was accepted. If not, it is called again once `busy` has ended. */
  onPress(): boolean
}

/**
 * Retries its press after `busy`: a press that ends the typing of a number arrives while that number is being saved.
 */
export const EditButton = ({ busy, onPress, ...button }: EditButtonProps) => {
  const [waiting, setWaiting] = useState(false)
  const press = () => setWaiting(!onPress())
  const pressLate = useEffectEvent(() => {
    // With the focus in the slide, another element may be selected by now.
    if (foreignFrameHasFocus() || onPress()) setWaiting(false)
  })
  useEffect(() => {
    if (waiting && !busy) pressLate()
  }, [waiting, busy])
  return <Button {...button} onClick={press} />
}

type ChipProps = { variable: ThemeVar; on: boolean; swatch?: boolean; busy: boolean; onPick(): boolean }

/** Every write makes the panel busy for a moment. The chip is never `disabled`, since it would lose the focus then. */
export const VarChip = ({ variable: { name, value }, on, swatch, busy, onPick }: ChipProps) => (
  <EditButton
    size="sm"
    variant={on ? 'primary' : 'outline'}
    aria-label={name}
    aria-pressed={on}
    aria-disabled={busy}
    title={`${name}: ${value}`}
    busy={busy}
    onPress={onPick}
    className={classes('max-w-full px-2', busy && 'opacity-50')}
  >
    {swatch && <span className="size-3.5 shrink-0 rounded-full border" style={{ background: value }} />}
    <span className="truncate">{name.replace(/^--(color-)?/, '')}</span>
  </EditButton>
)
