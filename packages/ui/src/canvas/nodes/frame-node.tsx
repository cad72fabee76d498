import type { DesignFrame, DesignMessage } from '@pelmoria/contract'
import { type NodeProps, useViewportStore } from '@xyflow/react'
import { type RefObject, use, useLayoutEffect, useRef, useState } from 'react'
import { DesignFrameView, useOpenPage } from '../../design/frame'
import { classes } from '../../kit'
import { CANVAS_COPY } from '../texts'
import type { FrameNodeType } from './design-nodes'
import { Handlers } from './handlers'

/** Longer than a frame takes to report words. */
const LAST_WORDS_MS = 150

/**
 * The version to show. A frame with the focus loses that before a newer one takes its place: then it reports the words
 * that were being typed, and the person hears what became of them.
 */
const useShownVersion = (newest: DesignFrame, page: RefObject<HTMLElement | null>): DesignFrame => {
  const [shown, show] = useState(newest)
  const waits = newest.updatedAt !== shown.updatedAt || newest.html !== shown.html
  useLayoutEffect(() => {
    if (!waits) return
    if (!page.current?.contains(document.activeElement)) return show(newest)
    page.current.closest<HTMLElement>('.canvas-view')?.focus({ preventScroll: true })
    const timer = setTimeout(() => show(newest), LAST_WORDS_MS)
    return () => clearTimeout(timer)
  }, [waits, newest, page])
  return waits ? shown : newest
}

/** Lets the canvas hear what its page reports as a turn of the wheel. */
const turnWheel = (page: HTMLElement, { dx, dy, zooms, x, y }: Extract<DesignMessage, { type: 'wheel' }>) => {
  const { left, top, width } = page.getBoundingClientRect()
  const scale = width / page.offsetWidth
  const at = { clientX: left + x * scale, clientY: top + y * scale }
  page.dispatchEvent(new WheelEvent('wheel', { deltaX: dx, deltaY: dy, ctrlKey: zooms, ...at }))
}

/** A design frame or a design-system card: its label, and its running page. */
export const FrameNode = ({ data }: NodeProps<FrameNodeType>) => {
  const { key, w, h, src, selected, live, mode, reload } = data
  const handlers = use(Handlers)
  const page = useRef<HTMLDivElement>(null)
  const open = useOpenPage(data.frame, mode === 'edit')
  const { drawn = data.frame } = open
  const frame = useShownVersion(drawn, page)
  // Only a selected frame shows outlines and handles, so only that one follows the zoom.
  const scale = useViewportStore(({ transform }) => (selected ? transform[2] : undefined))
  const pick = () => handlers.current?.pick(key)
  const fit = () => handlers.current?.fitFrame(key)
  return (
    <>
      <button
        type="button"
        aria-pressed={selected}
        onClick={pick}
        onDoubleClick={fit}
        className={classes(
          'mb-1.5 block max-w-full truncate text-lg',
          selected ? 'font-semibold text-accent-text' : 'text-muted-foreground',
        )}
      >
        {CANVAS_COPY.frameLabel(frame.name, frame.width)}
      </button>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the label is the control for the keyboard */}
      <div
        ref={page}
        style={{ width: w, height: h }}
        onPointerDown={pick}
        onDoubleClick={mode === 'view' ? fit : undefined}
        className={classes(
          'overflow-clip bg-white shadow-float',
          selected && 'outline-3 outline-accent-text',
        )}
      >
        <DesignFrameView
          {...{ frame, src, live, mode, reload, scale }}
          width={w}
          height={h}
          onCanvas
          onMessage={(message) => {
            if (message.type === 'wheel') {
              if (live && page.current) turnWheel(page.current, message)
              return
            }
            const [version, heard] = frame === drawn ? open.hear(frame, message) : [frame, message]
            handlers.current?.message(version, key, heard)
          }}
        />
      </div>
    </>
  )
}
