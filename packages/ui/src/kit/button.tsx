import { type ComponentProps, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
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

/** The width of each button on screen. */
const widths = new WeakMap<Element, number>()
let observer: ResizeObserver | undefined

/**
 * Keeps the button's width in `widths`. Reading it after each render would make the browser lay out the page once more for
 * every new button, and an observer for each would take as long.
 */
const observeWidth = (button: Element) => {
  observer ??= new ResizeObserver((entries) => {
    for (const { target, borderBoxSize } of entries) widths.set(target, borderBoxSize[0]?.inlineSize ?? 0)
  })
  observer.observe(button)
  return () => observer?.unobserve(button)
}

/** Animates the button from its old width to the new one when the label changes. */
const useSmoothWidth = (key: string) => {
  const content = useRef<HTMLSpanElement>(null)
  const move = useRef<Animation>(undefined)

  useEffect(() => {
    const button = content.current?.parentElement
    return button ? observeWidth(button) : undefined
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the label decides when to animate
  useLayoutEffect(() => {
    const button = content.current?.parentElement
    const from = button && widths.get(button)
    if (!from || !motionOk()) return
    move.current?.cancel()
    const to = Number.parseFloat(getComputedStyle(button).width) // ignores the scale of a pressed button
    if (Math.abs(to - from) >= 0.5) {
      move.current = button.animate({ width: [`${from}px`, `${to}px`] }, BASE_MOTION)
    }
  }, [key])

  return content
}
