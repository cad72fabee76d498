import { type Edge, type Node, ReactFlow, type ReactFlowProps } from '@xyflow/react'
import {
  type FocusEvent,
  memo,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useMemo,
  useState,
} from 'react'
import { usePageStore, useTimeout } from '../kit'
import { BOARD_NODE_TYPES } from '../whiteboard'
import type { Camera } from './camera'
import './canvas-view.css'
import { MAX_Z, MIN_Z } from './layout/geometry'
import { FrameNode } from './nodes/frame-node'
import { Handlers } from './nodes/handlers'
import { SectionNode } from './nodes/section-node'
import type { Canvas } from './use-canvas'
import { wayIntoView } from './way-into-view'

const NODE_TYPES = { frame: memo(FrameNode), section: memo(SectionNode), ...BOARD_NODE_TYPES }
const NO_EDGES: Edge[] = []
const MIDDLE_AND_RIGHT = [1, 2]
const WHEEL_ZOOM = 0.01
const WHEEL_LINE_PX = 20
const ZOOM_REST_MS = 200

const SETTINGS: ReactFlowProps = {
  nodeTypes: NODE_TYPES,
  edges: NO_EDGES,
  minZoom: MIN_Z,
  maxZoom: MAX_Z,
  zoomOnScroll: false,
  // Only for two fingers on a touchscreen. A trackpad reports a pinch as wheel events, which are handled below.
  zoomOnPinch: true,
  zoomOnDoubleClick: false,
  panActivationKeyCode: null,
  zoomActivationKeyCode: null,
  deleteKeyCode: null,
  selectionKeyCode: 'Shift',
  multiSelectionKeyCode: ['Shift', 'Meta', 'Control'],
  // A drag begins after this many pixels. Otherwise a click that moves slightly would fix the place of a note that the
  // layout positions, or pan the canvas instead of counting as a click.
  nodeDragThreshold: 4,
  paneDragThreshold: 4,
  nodesConnectable: false,
  nodesFocusable: false,
  disableKeyboardA11y: true,
  // True would make a selected group cover its notes.
  elevateNodesOnSelect: false,
  // Frames outside the view keep running for a while: see `useRest`.
  onlyRenderVisibleElements: false,
  proOptions: { hideAttribution: true },
}

/** The canvas, which can be panned and zoomed. Its children are drawn over it. */
export const CanvasView = ({ canvas, children }: { canvas: Canvas; children: ReactNode }) => {
  const { viewport, camera, boards, scene } = canvas

  const resized = useEffectEvent(() => scene && camera.onResize(scene))
  useEffect(() => {
    if (!viewport.current) return
    const sizes = new ResizeObserver(() => resized())
    sizes.observe(viewport.current)
    return () => sizes.disconnect()
  }, [viewport])

  // React Flow's own wheel handling would not work over a note or a label.
  useEffect(() => {
    const element = viewport.current
    if (!element) return
    const handleWheel = (event: WheelEvent) => {
      event.preventDefault()
      event.stopPropagation()
      const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? WHEEL_LINE_PX : 1
      const [dx, dy] = [event.deltaX * unit, event.deltaY * unit]
      if (event.ctrlKey || event.metaKey) {
        const { x, y } = element.getBoundingClientRect()
        camera.zoomBy(Math.exp(-WHEEL_ZOOM * dy), { x: event.clientX - x, y: event.clientY - y })
      } else if (event.shiftKey && dx === 0) camera.panBy(-dy, 0)
      else camera.panBy(-dx, -dy)
    }
    element.addEventListener('wheel', handleWheel, { capture: true, passive: false })
    return () => element.removeEventListener('wheel', handleWheel, { capture: true })
  }, [viewport, camera])

  const handlePress = ({ target }: PointerEvent) => {
    camera.stopAutoFit()
    canvas.press((target as Element).closest<HTMLElement>('.react-flow__node')?.dataset.id ?? '')
    if ((target as Element).matches('.react-flow__pane, [data-section-background]')) canvas.select(undefined)
  }

  /** Brings a label or a note into view when the keyboard reaches it. */
  const reveal = ({ target, currentTarget }: FocusEvent) => {
    if (!target.matches('.react-flow__node button:focus-visible')) return
    const { x, y } = wayIntoView(target, currentTarget)
    camera.panBy(x, y)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the presses and keys of the controls inside
    <div
      ref={viewport}
      data-near-root
      data-own-keys
      data-takes-keys
      tabIndex={-1}
      onPointerDownCapture={handlePress}
      onKeyDown={canvas.keyDown}
      onFocus={reveal}
      className="canvas-view relative min-h-24 flex-1 bg-ground outline-none"
    >
      <Handlers value={canvas.handlers}>
        <Flow
          camera={camera}
          nodes={canvas.nodes}
          selectionOnDrag={boards.picking}
          panOnDrag={boards.picking ? MIDDLE_AND_RIGHT : true}
          onNodesChange={(changes) => boards.onNodesChange(changes.toArray())}
          onNodeClick={(_, node) => boards.onNodeClick(node)}
          onNodeDragStop={(_, __, nodes) => boards.onDragStop(nodes)}
        />
      </Handlers>
      {children}
    </div>
  )
}

const toDevicePixel = (at: number) => Math.round(at * devicePixelRatio) / devicePixelRatio

/** While panning, only this component renders again. */
const Flow = ({ camera, ...props }: ReactFlowProps<Node> & { camera: Camera }) => {
  const { x, y, zoom } = usePageStore(camera)
  // Rounded to the display's pixels: a layer between two pixels would be blurred, and slower to draw.
  const view = useMemo(() => ({ x: toDevicePixel(x), y: toDevicePixel(y), zoom }), [x, y, zoom])
  const [restingZoom, setRestingZoom] = useState<number>()
  useTimeout(() => setRestingZoom(zoom), ZOOM_REST_MS, zoom)
  return (
    <ReactFlow
      {...SETTINGS}
      {...props}
      viewport={view}
      onViewportChange={camera.moveTo}
      className={restingZoom === zoom ? 'zoom-at-rest' : undefined}
    />
  )
}
