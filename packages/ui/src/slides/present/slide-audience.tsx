import { type DesktopShell, type EngineClient, shownSlides } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { useHold, useRemoteDeck } from '../store'
import { updatedSlides } from '../tab/show'
import { keyDirection, namesAround } from './show-rules'
import { Stage } from './stage'
import { SLIDE_COPY as COPY } from './texts'
import { useShow, useShowKeys } from './use-show'
import { useSlideSync } from './use-slide-sync'

type Props = { client: EngineClient; sessionKey: string; deck: string; shell?: DesktopShell }

/** The whole page of the audience window: the slides alone, following the presenter. */
export const SlideAudience = ({ client, sessionKey, deck, shell }: Props) => {
  const { store, frames } = useRemoteDeck(client, sessionKey, deck)
  const [shown, setShown] = useState({ frames, slides: shownSlides(frames, deck) })
  const { slides } = shown
  // The list of slides is fixed during the show, as for the presenter. Each slide keeps its last version until a newer
  // one has been read.
  if (shown.frames !== frames)
    setShown({
      frames,
      slides: slides.length > 0 ? updatedSlides(slides, frames, false) : shownSlides(frames, deck),
    })
  const { position, setPosition, index, go, onInfo } = useShow(slides, 0)
  const [hasPosition, setHasPosition] = useState(false)
  const close = () => void shell?.panels.returnToRail().catch(() => {}) // the window closes before the reply arrives

  useSlideSync(shell && { shell, sessionKey, deck }, position, setPosition, slides, {
    quiet: true,
    onReceived: () => setHasPosition(true),
    onEnd: close,
  })
  useHold(store?.hold, namesAround(slides, position.index))
  useShowKeys(({ key }) => {
    const direction = keyDirection(key)
    if (key === 'Escape') close()
    else if (direction && slides.length > 0) go(direction)
    else return false
    return true
  })
  useEffect(() => {
    document.title = deck
  }, [deck])

  const isLoaded = (name: string) => slides.some((slide) => slide.name === name && slide.html !== '')
  const empty = slides.length === 0 && Boolean(store?.outline ?? store?.error)
  return (
    <main data-theme="dark" aria-label={COPY.audience} className="h-dvh bg-black">
      {hasPosition && slides.length > 0 ? (
        <Stage {...{ slides, index, onInfo }} step={position.step} loaded={isLoaded} />
      ) : (
        <p role="status" className="grid size-full place-items-center text-xl text-muted-foreground">
          {empty ? COPY.audienceGone : COPY.audienceWaiting}
        </p>
      )}
    </main>
  )
}
