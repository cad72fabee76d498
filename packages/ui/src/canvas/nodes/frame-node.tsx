import type { DesignMessage } from '@pelmoria/contract'
import { type NodeProps, useViewportStore } from '@xyflow/react'
import { use, useEffect, useEffectEvent, useState } from 'react'
import { DesignFrameView, usePageLayers } from '../../design/frame'
import { classes, useNear, useTimeout } from '../../kit'
import { CANVAS_COPY } from '../texts'
import type { FrameNodeType } from './design-nodes'
import { Handlers } from './handlers'
import { useRest } from './use-rest'

/** How long a page's scripts may take to fill it after it has loaded. */
const SETTLE_MS = 1000
/** The longest wait for a page to load. The server of a picture may never answer. */
const LOAD_MS = 10_000

/** Repeats a wheel event that the frame's page has reported, so that the canvas handles it. */
const repeatWheel = (
  page: HTMLElement,
  { dx, dy, zooms, x, y }: Extract<DesignMessage, { type: 'wheel' }>,
) => {
  const { left, top, width } = page.getBoundingClientRect()
  const scale = width / page.offsetWidth
  const at = { clientX: left + x * scale, clientY: top + y * scale }
  page.dispatchEvent(new WheelEvent('wheel', { deltaX: dx, deltaY: dy, ctrlKey: zooms, ...at }))
}

/** A design frame or a design-system card: its label, and its running page. */
export const FrameNode = ({ data }: NodeProps<FrameNodeType>) => {
  const { frame, key, w, h, selected, live, mode, reload, isOwnStep } = data
  const handlers = use(Handlers)
  const { ref: page, near } = useNear()
  /** Whether the person is dragging or typing in the page. */
  const [busy, setBusy] = useState(false)
  // Each running page takes a process of its own, with some 15 MB. So stop it after a while out of view.
  const rests = useRest(near || selected || busy)
  /** Set while the page is stopped, and then until it has loaded again and its scripts have run. */
  const [restart, setRestart] = useState<'loading' | 'loaded'>()
  if (rests && restart !== 'loading') setRestart('loading')
  useTimeout(() => setRestart(undefined), restart === 'loaded' ? SETTLE_MS : LOAD_MS, !rests && restart)

  const [lastHeight, setLastHeight] = useState<DesignMessage>()
  const { layers } = usePageLayers({
    page: frame,
    edits: mode === 'edit',
    reload,
    isOwnStep,
    onMessage(version, message) {
      if (message.type === 'deck') setRestart((current) => current && 'loaded')
      if (message.type === 'height') setLastHeight(message)
      else handlers.current?.message(version, key, message)
    },
  })
  const reportHeight = useEffectEvent((message: DesignMessage) =>
    handlers.current?.message(frame, key, message),
  )
  // A page that is loaded again is shorter until its pictures are there. So the layout gets only its last height, or it
  // would jump.
  useEffect(() => {
    if (!restart && lastHeight) reportHeight(lastHeight)
  }, [restart, lastHeight])

  // Outlines and handles matter only in the selected frame, so only that one follows the zoom.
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
          'relative isolate overflow-clip bg-white shadow-float',
          selected && 'outline-3 outline-accent-text',
        )}
      >
        {(rests ? [] : layers).map((layer) => (
          <div key={layer.key} {...layer.box}>
            <DesignFrameView
              {...{ mode, scale }}
              frame={layer.page}
              width={w}
              height={h}
              live={live && layer.touchable}
              leaving={layer.leaving}
              onCanvas
              onMessage={(message) => {
                if (message.type === 'wheel') {
                  if (live && page.current) repeatWheel(page.current, message)
                  return
                }
                if (message.type === 'busy' || message.type === 'ready')
                  setBusy(message.type === 'busy' && message.busy)
                layer.onMessage(message)
              }}
            />
          </div>
        ))}
      </div>
    </>
  )
}
