import type { DesignFrame } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useState } from 'react'
import { type RemoteDeck, useHold } from '../store'
import { RenameTrail } from './rename-trail'

interface Options {
  store: RemoteDeck
  slides: readonly DesignFrame[]
  current: string | undefined
  /** The screen's own slide action or reorder is running, which picks the next slide itself. */
  busy: boolean
  onRenamed(name: string): void
}

/**
 * The slide to show: its index, its name and, once it has been read, its page and identity. The last page stays while a
 * newer one is being read, and while the slide is searched for after someone else has renumbered the deck.
 */
export const useCurrentSlide = ({ store, slides, current, busy, onRenamed }: Options) => {
  /** The last page that was shown. With `follow`, its slide is searched for after the deck has been renumbered. */
  const [kept, setKept] = useState<{ page: DesignFrame; follow: boolean }>()
  const trail = RenameTrail.of(store)
  const isCurrent = kept?.follow && !busy && kept.page.name === (current ?? kept.page.name)
  const searchedFor = isCurrent && trail.candidates(kept.page).length > 0 ? kept.page : undefined

  /** `n` increases when another slide is shown, but not when the slide is only renamed. */
  const [visit, setVisit] = useState({ n: 0, name: '' })
  const index = Math.max(
    0,
    slides.findIndex(({ name }) => name === current),
  )
  const listed = slides[index]
  const name = searchedFor?.name ?? listed?.name ?? ''
  if (visit.name !== name) setVisit({ n: visit.n + 1, name })
  const loaded = !searchedFor && store.loaded(name) ? listed : undefined
  if (loaded && (kept?.page !== loaded || kept.follow === busy)) setKept({ page: loaded, follow: !busy })
  else if (!loaded && busy && kept?.follow) setKept({ ...kept, follow: false })

  const finishSearch = useEffectEvent((page: DesignFrame, renamed: DesignFrame | undefined) => {
    setKept({ page: renamed ?? page, follow: renamed !== undefined })
    if (!renamed) return
    setVisit({ ...visit, name: renamed.name })
    onRenamed(renamed.name)
  })
  useEffect(() => {
    if (!searchedFor) return
    let wanted = true
    trail
      .find(searchedFor)
      .catch(() => undefined) // The slide under the old name is shown then.
      .then((renamed) => wanted && finishSearch(searchedFor, renamed))
    return () => {
      wanted = false
    }
  }, [trail, searchedFor])

  // Also load the slides before and after, so that they appear at once.
  const around = slides.slice(Math.max(0, index - 1), index + 2)
  useHold(
    store.hold,
    around.map((slide) => slide.name),
  )
  const page = loaded ?? (kept?.page.name === name ? kept.page : undefined)
  return { index, name, page, slide: page && trail.slideOf(page), visit: visit.n }
}
