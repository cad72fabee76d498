import {
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useRef,
} from 'react'
import { classes } from '../kit'
import { LEAST_WIDTH, railWidth } from './rail-width'
import { RAIL_COPY } from './texts'

interface Props {
  ref: RefObject<HTMLElement | null>
  /** A number of pixels is one that the person can drag. */
  width: 'narrow' | 'wider' | number
  onResize: (width: number) => void
  children: ReactNode
}

export const RailColumn = ({ ref: column, width, onResize, children }: Props) => {
  const last = useRef(width)
  // A rail that is resized beyond the row keeps its buttons in sight; the chat scrolls away instead.
  useLayoutEffect(() => {
    const resized = last.current !== width && last.current !== 'narrow' && width !== 'narrow'
    last.current = width
    if (resized) column.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [width, column])
  const draggable = typeof width === 'number'
  return (
    <aside
      ref={column}
      aria-label={RAIL_COPY.rail}
      style={draggable ? { width } : undefined}
      className={classes(
        'relative flex flex-col gap-2',
        width === 'narrow' ? 'min-w-65 basis-85' : 'shrink-0',
        width === 'wider' && 'w-[min(1100px,70vw)]',
      )}
    >
      {draggable && <WidthHandle width={width} onResize={onResize} />}
      {children}
    </aside>
  )
}

const KEY_STEPS: Record<string, number> = { ArrowLeft: 24, ArrowRight: -24 }

/** Lies in the gap between chat and rail. */
const WidthHandle = ({ width, onResize }: { width: number; onResize: Props['onResize'] }) => {
  const press = useRef({ x: 0, width })
  const pointerDown = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.preventDefault() // or the drag would select text
    event.currentTarget.setPointerCapture(event.pointerId)
    press.current = { x: event.clientX, width }
  }
  const pointerMove = ({ currentTarget, pointerId, clientX }: PointerEvent) => {
    if (!currentTarget.hasPointerCapture(pointerId)) return
    onResize(railWidth(press.current.width + press.current.x - clientX))
  }
  const keyDown = (event: KeyboardEvent) => {
    const step = KEY_STEPS[event.key]
    if (!step) return
    event.preventDefault()
    onResize(railWidth(width + step))
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule cannot hold the grip
    <div
      role="separator"
      aria-label={RAIL_COPY.width}
      aria-orientation="vertical"
      aria-valuenow={width}
      aria-valuemin={LEAST_WIDTH}
      aria-valuemax={Math.max(width, railWidth(Number.POSITIVE_INFINITY))}
      tabIndex={0}
      onPointerDown={pointerDown}
      onPointerMove={pointerMove}
      onKeyDown={keyDown}
      className="group absolute inset-y-0 -left-2 grid w-2 cursor-col-resize touch-none place-items-center outline-none"
    >
      <span className="h-10 w-1 rounded-full bg-border group-hover:bg-muted-foreground group-focus-visible:h-20 group-focus-visible:bg-accent-text" />
    </div>
  )
}
