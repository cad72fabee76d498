import type { DesignFrame, DesignMessage } from '@pelmoria/contract'
import { type Ref, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { classes } from '../../kit'
import type { IsOwnStep } from './own-steps'
import { type IsOther, useOpenPage } from './use-open-page'

/** The previous page is removed after this time, even if the new one has not been drawn. */
const COVER_MS = 1000

/** One of the pages that lie over one another. */
interface PageLayer {
  key: string
  page: DesignFrame
  /** The previous page, which covers the current one until that is drawn. */
  covers: boolean
  /** It takes the person's input. */
  touchable: boolean
  /** For the element around its `DesignFrameView`. */
  box: { ref?: Ref<HTMLDivElement>; className: string; 'data-stage-page': 'live' | 'last' }
  onMessage(message: DesignMessage): void
}

interface Options {
  /** Absent while it is being read. */
  page: DesignFrame | undefined
  /** The person can edit it. */
  edits: boolean
  /** A new number draws the page again. Count it up after a failed edit, which the page still shows. */
  reload?: number
  isOwnStep?: IsOwnStep
  isOther?: IsOther
  onMessage(page: DesignFrame, message: DesignMessage): void
}

/**
 * The layers that show the current page. Each version is a new iframe, which is white at first, so the previous one
 * covers it until it is drawn. Meanwhile the person can press an element in the previous one. When a page with the
 * focus is removed, the focus goes to the next ancestor with `tabIndex` -1.
 */
export const usePageLayers = ({ page, edits, reload, isOwnStep, isOther, onMessage }: Options) => {
  const open = useOpenPage(page, edits, isOwnStep, isOther)
  const { drawn: current, kept } = open
  // While the person works in the previous version, a refused edit need not be reloaded: the newest version replaces it
  // anyway.
  const [drawnReload, setDrawnReload] = useState(reload)
  if (!kept && drawnReload !== reload) setDrawnReload(reload)
  const shown = current && {
    page: current,
    key: `${current.name}:${current.updatedAt}:${current.html.length}:${drawnReload}`,
  }
  /** The version that was drawn last. It covers a newer one until that is drawn too. */
  const [drawn, setDrawn] = useState<typeof shown>()
  const cover = drawn?.key === shown?.key ? undefined : drawn

  const coverBox = useRef<HTMLDivElement>(null)
  /** Keys pressed in a frame that is about to be removed would be lost. */
  const moveFocusOut = () => {
    if (coverBox.current?.contains(document.activeElement))
      coverBox.current.closest<HTMLElement>('[tabindex="-1"]')?.focus({ preventScroll: true })
  }
  const onCovered = useEffectEvent((lastPage: DesignFrame) => open.canGoBack(lastPage) || moveFocusOut())
  useLayoutEffect(() => {
    if (cover) onCovered(cover.page)
  }, [cover])
  const uncover = () => {
    moveFocusOut()
    setDrawn(shown)
  }
  const onTimeout = useEffectEvent(uncover)
  useEffect(() => {
    if (!cover) return
    const timer = setTimeout(onTimeout, COVER_MS)
    return () => clearTimeout(timer)
  }, [cover])

  const layers: PageLayer[] = []
  if (cover) {
    const touchable = open.canGoBack(cover.page)
    layers.push({
      ...cover,
      covers: true,
      touchable,
      box: {
        ref: coverBox,
        className: classes('absolute inset-0 z-1', !touchable && 'pointer-events-none'),
        'data-stage-page': 'last',
      },
      onMessage(message) {
        // The frame reports typed text when it loses the focus.
        if (message.type === 'edit' || message.type === 'key')
          onMessage(...open.handleLastMessage(cover.page, message))
        else if (touchable && message.type === 'busy' && message.busy) {
          open.goBack()
          onMessage(cover.page, message)
        }
      },
    })
  }
  if (shown)
    layers.push({
      ...shown,
      covers: false,
      touchable: true,
      box: { className: 'absolute inset-0', 'data-stage-page': 'live' },
      onMessage(message) {
        if (message.type === 'deck') uncover()
        onMessage(...open.handleMessage(shown.page, message))
      },
    })
  return { layers, kept }
}
