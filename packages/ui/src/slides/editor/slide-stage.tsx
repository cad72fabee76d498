import type { DesignFrame, DesignMessage } from '@pelmoria/contract'
import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useState } from 'react'
import { DesignFrameView, type DesignFrameViewProps, useOpenPage } from '../../design/frame'
import { classes, LoadingState } from '../../kit'
import { slideHeight } from '../store'
import { fitScale, STAGE_PAD } from './measures'
import { useSize } from './use-size'

/** How long the last page may stand in for one that does not come. */
const COVER_MS = 1000

type FrameSettings = Pick<
  DesignFrameViewProps,
  'src' | 'mode' | 'select' | 'nudge' | 'pins' | 'reload' | 'editText'
>

interface Props extends FrameSettings {
  /** Absent while it is being read. */
  page: DesignFrame | undefined
  /** Stands in for the page meanwhile. */
  waiting?: ReactNode
  /** The slide takes no pointer input. */
  still?: boolean
  /** Free on every side of the slide. */
  pad?: number
  /** Whether this screen's own change has made the second version out of the first. */
  isOwnStep?(from: DesignFrame, to: DesignFrame): boolean
  onMessage(page: DesignFrame, message: DesignMessage): void
  /** What lies over the slide, given its scale. */
  children(scale: number): ReactNode
}

/**
 * The current slide, live and as large as it fits. Every version is a new frame, which starts white, so the last
 * one covers it until it is drawn.
 */
export const SlideStage = (props: Props) => {
  const { page, src, mode, select, nudge, pins, reload, editText, onMessage, children } = props
  const { waiting = <LoadingState />, still, pad = STAGE_PAD } = props
  const stage = useSize()
  const open = useOpenPage(page, mode === 'edit', props.isOwnStep)
  const { drawn: current, kept } = open
  // A kept page, in which the person goes on, may show a refused edit: the newest version follows it anyway.
  const [drawnReload, setDrawnReload] = useState(reload)
  if (!kept && drawnReload !== reload) setDrawnReload(reload)
  const shown = current && {
    page: current,
    key: `${current.name}:${current.updatedAt}:${current.html.length}:${drawnReload}`,
  }
  const [drawn, setDrawn] = useState<typeof shown>()
  const cover = drawn?.key === shown?.key ? undefined : drawn
  const scaleOf = (frame: DesignFrame) =>
    fitScale(stage.width, stage.height, frame.width, slideHeight(frame), pad)

  // The keys of a frame that is about to go would reach nobody.
  const freeFocus = () => {
    const box = stage.ref.current
    if (box?.querySelector('[data-stage-page="last"]')?.contains(document.activeElement))
      box.focus({ preventScroll: true })
  }
  const covered = useEffectEvent((last: DesignFrame) => open.canGoBack(last) || freeFocus())
  useLayoutEffect(() => {
    if (cover) covered(cover.page)
  }, [cover])
  const uncover = () => {
    freeFocus()
    setDrawn(shown)
  }
  const waitedEnough = useEffectEvent(uncover)
  useEffect(() => {
    if (!cover) return
    const timer = setTimeout(waitedEnough, COVER_MS)
    return () => clearTimeout(timer)
  }, [cover])

  const layer = ({ page: frame, key }: NonNullable<typeof shown>) => {
    const live = key === shown?.key
    const stays = !live && open.canGoBack(frame)
    const received = (message: DesignMessage) => {
      if (live && message.type === 'deck') uncover()
      // Words that were being typed are reported as their frame loses the focus.
      if (live) onMessage(...open.hear(frame, message))
      else if (message.type === 'edit' || message.type === 'key') onMessage(...open.hearLast(frame, message))
      else if (stays && message.type === 'busy' && message.busy) open.goBack()
    }
    const size = { width: frame.width, height: slideHeight(frame) }
    const scale = scaleOf(frame)
    return (
      <div
        key={key}
        data-stage-page={live ? 'live' : 'last'}
        className={classes(
          'absolute inset-0 m-auto overflow-clip ring ring-border',
          !live && 'z-1',
          !live && !stays && 'pointer-events-none',
        )}
        style={{ width: size.width * scale, height: size.height * scale }}
      >
        <div className="origin-top-left" style={{ ...size, scale }}>
          <DesignFrameView
            {...size}
            {...(live && { select: kept ? undefined : select, pins, editText })}
            nudge={nudge}
            frame={{ ...frame, height: size.height }}
            src={src}
            mode={mode}
            scale={scale}
            live={(live || stays) && !still}
            embeds
            onMessage={received}
          />
        </div>
      </div>
    )
  }

  return (
    <div
      ref={stage.ref}
      tabIndex={-1}
      data-slide-stage
      className="relative isolate flex min-h-0 overflow-clip bg-ground outline-none"
    >
      {[cover, shown].flatMap((one) => (one ? [layer(one)] : []))}
      {!page && !cover && waiting}
      {children(page ? scaleOf(page) : 0)}
    </div>
  )
}
