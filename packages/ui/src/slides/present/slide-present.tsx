import { clamp, type DesignFrame } from '@pelmoria/contract'
import { useEffect, useRef, useState } from 'react'
import { classes, Dialog } from '../../kit'
import { useWakeLock } from '../../kit/use-wake-lock'
import { type RemoteDeck, useHold } from '../store'
import { PresenterColumn } from './presenter-column'
import { leaveFullScreen, toggleFullScreen, useFadingFlag, usePortrait } from './screen-hooks'
import { ShowBar } from './show-bar'
import { ALL, keyDirection, namesAround, touchGo } from './show-rules'
import { Stage } from './stage'
import { SLIDE_COPY as COPY } from './texts'
import { useLoadedAround } from './use-loaded-around'
import { useShow, useShowKeys } from './use-show'
import { type SlideSync, useSlideSync } from './use-slide-sync'

const BAR_HIDE_MS = 3000

type SlidePresentProps = {
  /** The slides of the show, in order. */
  slides: readonly DesignFrame[]
  start: number
  onClose: () => void
  /** Enables the audience window, and keeps it synchronised. */
  sync?: SlideSync
  /** Uses taps and swipes instead of clicks, and a bar that hides. */
  mobile?: boolean
  loaded?: (name: string) => boolean
  hold?: RemoteDeck['hold']
}

/** The slide show, over the whole window. */
export const SlidePresent = ({
  slides,
  start,
  onClose,
  sync,
  mobile = false,
  loaded,
  hold,
}: SlidePresentProps) => {
  const root = useRef<HTMLDivElement>(null)
  const last = Math.max(0, slides.length - 1)
  const { position, setPosition, index, info, go, onInfo } = useShow(slides, clamp(start, 0, last))
  const [presenterView, setPresenterView] = useState(false)
  const [since, setSince] = useState(Date.now)
  const portrait = usePortrait()
  const [barShown, setBarShown] = useFadingFlag(mobile, BAR_HIDE_MS)
  const [turnHint] = useFadingFlag(mobile && portrait, BAR_HIDE_MS)

  useSlideSync(sync, position, setPosition, slides)
  useHold(hold, namesAround(slides, index))
  useWakeLock(true)
  useEffect(() => {
    root.current?.focus()
    toggleFullScreen(root.current)
    return leaveFullScreen
  }, [])

  const toggleView = () => setPresenterView((on) => !on)
  const fullScreen = () => toggleFullScreen(root.current)
  const openAudience = ({ shell, sessionKey, deck }: SlideSync) => {
    shell.panels.open('slides', sessionKey, deck).catch(() => {}) // the show goes on in this window
    setPresenterView(true)
    leaveFullScreen()
  }

  useShowKeys(({ key }) => {
    const direction = keyDirection(key)
    if (direction) go(direction)
    else if (key === 'Home') setPosition({ index: 0, step: 0 })
    else if (key === 'End') setPosition({ index: last, step: ALL })
    // The same keys on a Korean layout.
    else if (/^[pPㅔㅖ]$/.test(key)) toggleView()
    else if (/^[fFㄹ]$/.test(key)) fullScreen()
    else if (key === 'Escape' && !document.fullscreenElement) onClose()
    else return false
    return true
  })

  const hasView = !mobile || portrait
  const withColumn = presenterView && hasView
  const next = slides[useLoadedAround(index) + 1]
  return (
    <Dialog
      label={slides[index]?.name ?? ''}
      className="h-dvh max-h-none w-screen max-w-none animate-none overflow-hidden rounded-none border-0 bg-black p-0"
    >
      <div
        ref={root}
        data-own-keys
        tabIndex={-1}
        data-theme="dark"
        className="relative flex size-full flex-col bg-black text-foreground outline-none"
      >
        <div className={classes('flex min-h-0 flex-1', mobile && 'flex-col')}>
          <div className="relative min-h-0 min-w-0 flex-2">
            <Stage
              {...{ slides, index, loaded, onInfo }}
              step={position.step}
              onClick={mobile ? undefined : () => go(1)}
            />
            {mobile && (
              <TouchLayer onTouch={(wish) => (wish === 'bar' ? setBarShown(!barShown) : go(wish))} />
            )}
            {turnHint && portrait && (
              <p
                role="status"
                className="pointer-events-none absolute bottom-8 left-1/2 -translate-x-1/2 rounded-full bg-muted px-4 py-2 text-sm whitespace-nowrap"
              >
                {COPY.turn}
              </p>
            )}
          </div>
          {withColumn && (
            <PresenterColumn
              className={mobile ? 'flex-[0_0_60%]' : 'w-[34%] min-w-65'}
              next={next}
              nextLoaded={next && loaded?.(next.name)}
              notes={info?.notes ?? ''}
              since={since}
              onRestart={() => setSince(Date.now())}
            />
          )}
        </div>
        {(barShown || !mobile) && (
          <ShowBar
            {...{ mobile, index, presenterView, onClose }}
            count={slides.length}
            step={position.step}
            steps={info?.steps ?? 0}
            onGo={go}
            onAudience={sync && (() => openAudience(sync))}
            onToggleView={hasView ? toggleView : undefined}
            onFullScreen={!mobile || document.fullscreenEnabled ? fullScreen : undefined}
          />
        )}
      </div>
    </Dialog>
  )
}

const TouchLayer = ({ onTouch }: { onTouch: (gesture: NonNullable<ReturnType<typeof touchGo>>) => void }) => {
  const down = useRef<{ x: number; y: number }>(undefined)
  return (
    <div
      className="absolute inset-0 touch-none"
      onPointerDown={({ clientX: x, clientY: y }) => {
        down.current = { x, y }
      }}
      onPointerCancel={() => {
        down.current = undefined
      }}
      onPointerUp={({ clientX: x, clientY: y, currentTarget }) => {
        const gesture = down.current && touchGo(down.current, { x, y }, currentTarget.getBoundingClientRect())
        down.current = undefined
        if (gesture) onTouch(gesture)
      }}
    />
  )
}
