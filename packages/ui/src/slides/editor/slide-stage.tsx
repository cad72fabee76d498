import { type DesignFrame, type DesignMessage, letterOf } from '@pelmoria/contract'
import { type KeyboardEvent, type ReactNode, useRef } from 'react'
import {
  DesignFrameView,
  type DesignFrameViewProps,
  type IsOther,
  type IsOwnStep,
  usePageLayers,
} from '../../design/frame'
import { classes, LoadingState } from '../../kit'
import { slideHeight } from '../store'
import { fitScale, STAGE_PAD } from './measures'
import { useSize } from './use-size'

type FrameSettings = Pick<DesignFrameViewProps, 'mode' | 'select' | 'nudge' | 'pins' | 'editText'>

interface Props extends FrameSettings {
  /** Absent while it is being read. */
  page: DesignFrame | undefined
  /** Shown while the page is being read. */
  waiting?: ReactNode
  /** The slide takes no pointer input. */
  still?: boolean
  /** The free space on every side of the slide, in pixels. */
  pad?: number
  /** A new number draws the page again. */
  reload?: number
  isOwnStep?: IsOwnStep
  isOther?: IsOther
  onMessage(page: DesignFrame, message: DesignMessage): void
  /** Draws what lies over the slide. `scale` is that of the slide. */
  children(scale: number): ReactNode
}

/** The current slide, live and as large as it fits. */
export const SlideStage = (props: Props) => {
  const { page, mode, select, nudge, pins, reload, editText, isOwnStep, isOther, onMessage } = props
  const { waiting = <LoadingState />, still, pad = STAGE_PAD, children } = props
  const stage = useSize()
  const { layers, isOutdated } = usePageLayers({
    page,
    edits: mode === 'edit',
    reload,
    isOwnStep,
    isOther,
    onMessage,
  })
  const scaleOf = (frame: DesignFrame) =>
    fitScale(stage.width, stage.height, frame.width, slideHeight(frame), pad)

  /** Whether the last press came before the slide could take it. Letters typed after it are text, not shortcuts. */
  const pressedTooEarly = useRef(false)
  const keyDown = (event: KeyboardEvent) => {
    const isOnStage = event.target === event.currentTarget
    if (pressedTooEarly.current && isOnStage && letterOf(event) && !event.ctrlKey && !event.metaKey)
      event.preventDefault()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it has the focus while the slide cannot take it
    <div
      ref={stage.ref}
      tabIndex={-1}
      onPointerDown={() => {
        pressedTooEarly.current = !layers.some(({ touchable }) => touchable)
      }}
      onKeyDown={keyDown}
      data-slide-stage
      className="relative isolate flex min-h-0 overflow-clip bg-ground outline-none"
    >
      {layers.map(({ key, page: frame, covers, touchable, leaving, box, onMessage }) => {
        const size = { width: frame.width, height: slideHeight(frame) }
        const scale = scaleOf(frame)
        return (
          <div
            key={key}
            {...box}
            className={classes(box.className, 'm-auto overflow-clip ring ring-border')}
            style={{ width: size.width * scale, height: size.height * scale }}
          >
            <div className="origin-top-left" style={{ ...size, scale }}>
              <DesignFrameView
                {...size}
                {...(!covers && { select: isOutdated ? undefined : select, pins, editText })}
                nudge={nudge}
                frame={{ ...frame, height: size.height }}
                mode={mode}
                scale={scale}
                live={touchable && !still}
                leaving={leaving}
                embeds
                onMessage={onMessage}
              />
            </div>
          </div>
        )
      })}
      {layers.length === 0 && waiting}
      {children(page ? scaleOf(page) : 0)}
    </div>
  )
}
