import { type DesignFrame, shownSlides } from '@pelmoria/contract'
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { Button, LoadingState, PlayIcon, UNDO_MS, useTemporary, useTimeout } from '../../kit'
import { EmptyDeck } from '../editor'
import { SlidePresent } from '../present'
import { type RemoteDeck, useHold, useRemoteDeck } from '../store'
import { SlideViewer } from '../viewer/slide-viewer'
import { useSlideWrites } from '../writes'
import { DeckEditor } from './deck-editor'
import type { OpenDeckProps } from './open-deck-props'
import { type Show, showOf, updatedSlides } from './show'
import { SLIDES_COPY as COPY } from './texts'

/** Time for a slide to report text that was still being edited when the person started the show. */
const LAST_EDIT_MS = 1000

/** One deck: in the editor on this PC, in the viewer elsewhere, and as a show above either. */
export const OpenDeck = (props: OpenDeckProps) => {
  const { client, sessionKey, deck, remote, show, setShow, say, onNewDeck, onClose } = props
  const { store, frames } = useRemoteDeck(client, sessionKey, deck)
  const [selected, select] = useState<string>()
  /**
   * After the deck's only slide was deleted: its name in the trash. The viewer, which offers to restore other slides,
   * is closed then.
   */
  const [lastSlide, offerLastSlide] = useTemporary<string>(UNDO_MS)

  const deviceWrites = useSlideWrites({
    ...props,
    store: remote ? store : undefined,
    selected,
    select,
    mode: 'view',
    isDevice: true,
  })

  /** The slides that have arrived while `follow` is on. Undefined once it is off. */
  const [seen, setSeen] = useState<readonly string[] | undefined>(props.follow ? [] : undefined)
  const arrived = seen && frames.findLast(({ name }) => !seen.includes(name))
  if (arrived) {
    select(arrived.name)
    setSeen(frames.map(({ name }) => name))
  }
  const stopFollowing = () => setSeen(undefined)

  // On this PC no connection can fail, so a deck that cannot be read no longer exists.
  const gone = store?.error === 'gone' || (!remote && store?.error === 'retry')
  const leave = useEffectEvent(() => {
    onClose()
    say(COPY.gone)
  })
  useEffect(() => {
    if (gone) leave()
  }, [gone])

  const outline = store?.outline
  const title = outline?.title || props.listedTitle || deck
  const present = () => {
    const started = showOf(frames, deck, selected)
    if (started) setShow(started)
    else say(COPY.allHidden)
  }
  const presentButton = (
    <Button
      variant="primary"
      size="sm"
      title={COPY.presentHint(title, shownSlides(frames, deck).length)}
      onClick={present}
    >
      <PlayIcon size={12} fill="currentColor" />
      {COPY.present}
    </Button>
  )

  const screen = (): ReactNode => {
    if (!store || !outline)
      return (
        <LoadingState>{remote && store?.error === 'retry' ? COPY.connecting : COPY.loading}</LoadingState>
      )
    if (remote && frames.length > 0)
      return (
        <SlideViewer
          deck={title}
          store={store}
          slides={frames}
          current={selected}
          canEdit={props.canEdit}
          canProps={props.canProps}
          inSheet={props.inSheet}
          busy={props.busy}
          writes={deviceWrites}
          present={presentButton}
          onPick={select}
          onLastRemoved={offerLastSlide}
          onSay={say}
          onAsk={props.onAsk}
          onClose={onClose}
        />
      )
    if (remote) {
      const restore = async (trashed: string) => {
        offerLastSlide(undefined)
        if (!(await deviceWrites.changeSlides({ kind: 'restore', trashed }))) offerLastSlide(trashed) // for another try
      }
      return (
        <EmptyDeck
          deck={title}
          onRestore={lastSlide ? () => restore(lastSlide) : undefined}
          onNewDeck={onNewDeck}
          onClose={onClose}
        />
      )
    }
    return (
      // Typing ends the automatic move to new slides, which would replace the field in use.
      <div className="contents" onInput={stopFollowing}>
        <DeckEditor
          {...props}
          title={title}
          store={store}
          frames={frames}
          selected={selected}
          select={select}
          stopFollowing={stopFollowing}
          present={presentButton}
        />
      </div>
    )
  }

  return (
    <>
      {screen()}
      {show && store && <RunningShow {...props} show={show} store={store} frames={frames} />}
    </>
  )
}

type ShowProps = OpenDeckProps & { show: Show; store: RemoteDeck; frames: DesignFrame[] }

/** On this PC the show loads all slides at once, on other devices only those around the current one. */
const RunningShow = ({ show, store, frames, remote, shell, sessionKey, deck, setShow }: ShowProps) => {
  // Whether the edits saved just before the show have arrived. From then on, loaded slides do not change. The engine
  // answers in order, so the edits come before the outline requested here.
  const [hasLastEdits, setHasLastEdits] = useState(false)
  useTimeout(() => store.loadOutline().then(() => setHasLastEdits(true)), LAST_EDIT_MS, !remote && store)
  const [shown, setShown] = useState({ frames, slides: show.slides })
  if (shown.frames !== frames)
    setShown({ frames, slides: updatedSlides(shown.slides, frames, !remote && hasLastEdits) })
  const { slides } = shown
  useHold(store.hold, remote ? [] : slides.filter(({ html }) => !html).map(({ name }) => name))
  return (
    <SlidePresent
      slides={slides}
      start={show.start}
      mobile={remote}
      loaded={(name) => slides.some((slide) => slide.name === name && slide.html !== '')}
      hold={remote ? store.hold : undefined}
      sync={shell && { shell, sessionKey, deck }}
      onClose={() => setShow(undefined)}
    />
  )
}
