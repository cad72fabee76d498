import { type NodeProps, useViewportStore } from '@xyflow/react'
import { use } from 'react'
import { DesignFrameView } from '../../design/frame'
import { classes } from '../../kit'
import { CANVAS_COPY } from '../texts'
import type { FrameNodeType } from './design-nodes'
import { Handlers } from './handlers'

/** A design frame or a design-system card: its label, and its running page. */
export const FrameNode = ({ data }: NodeProps<FrameNodeType>) => {
  const { frame, key, w, h, src, selected, live, mode, reload } = data
  const handlers = use(Handlers)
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
          onMessage={(message) => handlers.current?.message(frame, key, message)}
        />
      </div>
    </>
  )
}
