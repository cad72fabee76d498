/*
 * Draws the slides as a row or column of thumbnails and keeps the current one in sight. When its
 * place in the list changes, the effect scrolls the list itself by the smallest distance needed.
 */
import type { DesignFrame } from '@pelmoria/contract'
import { useEffect, useRef } from 'react'
import { classes } from '../../kit'
import { EDITOR_COPY, StripItem } from '../editor'
import type { RemoteDeck } from '../store'

type Props = {
  store: RemoteDeck
  slides: readonly DesignFrame[]
  current: string
  /** A row of thumbnails instead of a column. */
  row: boolean
  folded: boolean
  thumb: number
  onPick: (name: string) => void
}

export const ViewerStrip = ({ slides, row, ...item }: Props) => {
  const strip = useRef<HTMLOListElement>(null)
  const place = slides.findIndex(({ name }) => name === item.current)
  useEffect(() => {
    const list = strip.current
    const entry = list?.children[place]
    // A `current` that is not in `slides` gives place -1, which has no entry.
    if (!list || !entry) return
    // Not `scrollIntoView`, which would also scroll a narrow window away from the chat.
    const [room, box] = [list.getBoundingClientRect(), entry.getBoundingClientRect()]
    // With a room from 0 to 300, an entry from 280 to 380 scrolls by 80, one from -50 to 50 by
    // -50, and a visible one by 0.
    list.scrollBy(
      Math.min(box.left - room.left, Math.max(0, box.right - room.right)),
      Math.min(box.top - room.top, Math.max(0, box.bottom - room.bottom)),
    )
    // Focus follows only if it was already in the strip, so typing elsewhere is not interrupted.
    if (list.contains(document.activeElement)) entry.querySelector('button')?.focus({ preventScroll: true })
  }, [place])

  return (
    <ol
      ref={strip}
      aria-label={EDITOR_COPY.strip}
      data-slide-strip
      data-takes-keys
      data-near-root
      className={classes(
        'flex shrink-0 p-1.5',
        row ? 'overflow-x-auto border-t' : 'flex-col overflow-x-hidden overflow-y-auto border-r',
      )}
    >
      {slides.map((slide, index) => (
        <li key={slide.name} data-slide-name={slide.name} className="relative flex shrink-0 gap-1.5 p-1">
          <StripItem {...item} slide={slide} n={index + 1} unnumbered={row} />
        </li>
      ))}
    </ol>
  )
}
