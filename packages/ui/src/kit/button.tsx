import { type ComponentProps, type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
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
  const content = useRef<HTMLSpanElement>(null)
  const [label, setLabel] = useState<Label>({ key })
  // Measure here, where the page still shows the old label: measuring every new button would cost an extra layout.
  if (label.key !== key) setLabel({ key, widthBefore: widthAround(content) })
  useSmoothWidth(content, label)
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
      <span
        key={key}
        ref={content}
        className="button-label"
        data-changed={label.widthBefore !== undefined || undefined}
      >
        {busy && <Spinner />}
        {busy ? loading : children}
      </span>
    </button>
  )
}

type Label = {
  key: string
  /** The button's width with the previous label; undefined for its first label. */
  widthBefore?: number
}

/** The width of the button around the label: with fractions, and without the scale of a pressed button. */
const widthAround = ({ current }: RefObject<HTMLElement | null>): number =>
  (current?.parentElement && Number.parseFloat(getComputedStyle(current.parentElement).width)) || 0

/** Animates the button from its old width to the new one when the label changes. */
const useSmoothWidth = (content: RefObject<HTMLElement | null>, label: Label) => {
  const move = useRef<Animation>(undefined)

  useLayoutEffect(() => {
    const from = label.widthBefore
    if (!from || !motionOk()) return
    move.current?.cancel()
    const to = widthAround(content)
    if (to && from !== to) {
      move.current = content.current?.parentElement?.animate({ width: [`${from}px`, `${to}px`] }, BASE_MOTION)
    }
  }, [content, label])
}
