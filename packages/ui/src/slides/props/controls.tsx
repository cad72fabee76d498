import type { SelectionItem } from '@pelmoria/contract'
import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { Button, blurOnWheel, classes, fieldClass, leavesWindow, tooltip } from '../../kit'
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
  /** Shows the label only to screen readers, since the row already names the field. */
  hideLabel?: boolean
  value: number | undefined
  step?: number
  disabled?: boolean
  /** The selected elements as last measured. */
  items: readonly SelectionItem[]
  /** An earlier change is being written or measured. */
  busy: boolean
  onCommit(value: number): void
}

/** Sends its number on Enter, when it loses the focus and when it is removed. */
export const NumField = (props: NumFieldProps) => {
  const { label, hideLabel, value, step = 1, disabled, items, busy, onCommit } = props
  const shown = value === undefined ? '' : String(rounded(value, 3))
  /**
   * `sentFor` are the items at the time when the number was sent. The typed text stays until they have been measured
   * again.
   */
  const [typed, setTyped] = useState<{ text: string; sentFor?: typeof items }>()
  if (typed?.sentFor && typed.sentFor !== items && !busy) setTyped(undefined)

  const commit = () => {
    if (!typed || typed.sentFor) return
    const number = typed.text.trim() ? Number(typed.text) : Number.NaN
    const isNew = Number.isFinite(number) && String(number) !== shown
    setTyped(isNew ? { text: typed.text, sentFor: items } : undefined)
    if (isNew) onCommit(number)
  }
  // A press in the slide selects another element, which can remove this field before it loses the focus.
  const commitLast = useEffectEvent(commit)
  useEffect(() => () => commitLast(), [])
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
        onChange={({ target }) => setTyped({ text: target.value })}
        onKeyDown={keyDown}
        data-saves-on-leave
        onBlur={(event) => leavesWindow(event) || commit()}
        className={fieldClass('min-w-0 pr-1 tabular-nums')}
      />
    </label>
  )
}

type ChipProps = { variable: ThemeVar; on: boolean; swatch?: boolean; busy: boolean; onPick(): void }

/** While a write runs, the chip is only `aria-disabled`: with `disabled` it would lose the focus. */
export const VarChip = ({ variable: { name, value }, on, swatch, busy, onPick }: ChipProps) => (
  <Button
    size="sm"
    variant={on ? 'primary' : 'outline'}
    aria-label={name}
    aria-pressed={on}
    aria-disabled={busy}
    title={`${name}: ${value}`}
    onClick={onPick}
    className={classes('max-w-full px-2', busy && 'opacity-50')}
  >
    {swatch && <span className="size-3.5 shrink-0 rounded-full border" style={{ background: value }} />}
    <span className="truncate">{name.replace(/^--(color-)?/, '')}</span>
  </Button>
)
