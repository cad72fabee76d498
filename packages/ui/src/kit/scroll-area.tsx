import { type ComponentProps, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { classes } from './classes'

type Props = ComponentProps<'div'> & {
  /** The area's name for assistive technology. */
  label: string
}

/** A scrolling box. While its content overflows, it is a Tab stop, so that the keyboard can scroll it. */
export const ScrollArea = ({ label, ref, className, ...rest }: Props) => {
  const area = useRef<HTMLDivElement>(null)
  useImperativeHandle(ref, () => area.current as HTMLDivElement, [])
  const [overflows, setOverflows] = useState(false)

  useEffect(() => {
    const box = area.current
    if (!box) return
    const sizes = new ResizeObserver(() =>
      setOverflows(box.scrollHeight > box.clientHeight || box.scrollWidth > box.clientWidth),
    )
    const watchSizes = () => {
      sizes.disconnect()
      for (const element of [box, ...box.children]) sizes.observe(element)
    }
    const children = new MutationObserver(watchSizes)
    children.observe(box, { childList: true })
    watchSizes()
    return () => {
      sizes.disconnect()
      children.disconnect()
    }
  }, [])

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for form controls
    <div
      {...rest}
      ref={area}
      role="group"
      aria-label={label}
      tabIndex={overflows ? 0 : undefined}
      className={classes('scroll-area', className)}
    />
  )
}
