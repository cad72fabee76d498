import { type ComponentProps, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { type ButtonSize, type ButtonVariant, buttonClass } from './button-class'
import { labelKey } from './label-key'
import { BASE_MOTION, motionOk } from './motion'
import { Spinner } from './spinner'
import { tooltip } from './tooltip'
import { useFocusWhenEnabled } from './use-focus-when-enabled'

export type ButtonProps = ComponentProps<'button'> & {
  variant?: ButtonVariant
  size?: ButtonSize
  /** Shown as the kit's tooltip. */
  title?: string
  /** The label while busy. Any value except undefined, null and false disables the button and shows a spinner. */
  loading?: ReactNode
}

export const Button = ({
  variant,
  size,
  loading,
  title,
  className,
  children,
  disabled,
  ...rest
}: ButtonProps) => {
  const busy = loading !== undefined && loading !== null && loading !== false
  const key = busy ? `…${labelKey(loading)}` : labelKey(children)
  const [label, setLabel] = useState({ key, changed: false })
  if (label.key !== key) setLabel({ key, changed: true })
  const content = useSmoothWidth(key)
  useFocusWhenEnabled(content, disabled || busy)

  return (
    <button
      type="button"
      {...tooltip(title)}
      {...rest}
      className={buttonClass(variant, size, className)}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
    >
      <span key={key} ref={content} className="button-label" data-changed={label.changed || undefined}>
        {busy && <Spinner />}
        {busy ? loading : children}
      </span>
    </button>
  )
}

/** Animates the button from its old width to the new one when the label changes. */
const useSmoothWidth = (key: string) => {
  const content = useRef<HTMLSpanElement>(null)
  const settled = useRef(0)
  const move = useRef<Animation>(undefined)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the label decides when to measure
  useLayoutEffect(() => {
    const button = content.current?.parentElement
    if (!button) return
    // The computed width keeps fractions and ignores the scale of a pressed button.
    const width = () => Number.parseFloat(getComputedStyle(button).width) || 0

    const from = move.current?.playState === 'running' ? width() : settled.current
    move.current?.cancel()
    const to = width()
    settled.current = to
    if (from && to && from !== to && motionOk()) {
      move.current = button.animate({ width: [`${from}px`, `${to}px`] }, BASE_MOTION)
    }
  }, [key])

  return content
}
