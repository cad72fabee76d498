import type { DeckView, DesignFrame, EngineClient } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { useNear } from '../../kit'
import { draftKeyOf } from '../../unsaved'
import { useSize } from '../editor/use-size'
import { Lru, readFrames, StillSlide } from '../store'

const MAX_FIRST_SLIDES = 24

/** Caches the first slides for all cards of the page. */
const firsts = new Lru<DesignFrame>(MAX_FIRST_SLIDES)

type Props = {
  client: EngineClient
  sessionKey: string
  deck: DeckView
  first: string
  /** When the design tokens last changed. They change how slides look, but not the deck's `updatedAt`. */
  tokensAt: number
}

/** A deck's first slide. It is loaded and drawn only while its card is near the visible part of the list. */
export const RemoteFirst = ({ client, sessionKey, deck: { name, updatedAt }, first, tokensAt }: Props) => {
  const key = [draftKeyOf(client, sessionKey), name, first, updatedAt, tokensAt].join('\n')
  const [frame, setFrame] = useState(() => firsts.peek(key))
  const { ref, near } = useNear<HTMLSpanElement>()

  useEffect(() => {
    if (!near) return
    const kept = firsts.get(key)
    if (kept) return setFrame(kept)
    let wanted = true
    readFrames(client, sessionKey, name, [first]).then(
      ({ frames: [read] }) => {
        if (read) firsts.set(key, read, 1)
        if (wanted) setFrame(read)
      },
      () => {}, // The card stays empty until it comes near again.
    )
    return () => {
      wanted = false
    }
  }, [near, key, client, sessionKey, name, first])

  return (
    <span ref={ref} className="absolute inset-0">
      {near && frame && <ScaledFrame frame={frame} />}
    </span>
  )
}

const ScaledFrame = ({ frame }: { frame: DesignFrame }) => {
  const { ref, width } = useSize<HTMLSpanElement>()
  return (
    <span ref={ref} className="block size-full">
      <StillSlide frame={frame} scale={width / frame.width} />
    </span>
  )
}
