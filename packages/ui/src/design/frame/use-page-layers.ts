import type { DesignFrame, DesignMessage } from '@pelmoria/contract'
import { type Ref, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { classes } from '../../kit'
import type { IsOwnStep } from './own-steps'
import { type IsOther, useOpenPage } from './use-open-page'

/** A page whose own script has not started within this time is shown as it is. On a busy PC a start takes seconds. */
const START_MS = 5000
/**
 * How long the previous page may still cover the new one after the new one's script has started. Then the previous page
 * is asked to leave, and gets the same time again to report a press that it has just received.
 */
const COVER_MS = 1000

/** One of the pages that lie over one another. */
interface PageLayer {
  key: string
  page: DesignFrame
  /** The previous page, which covers the current one until that is drawn. */
  covers: boolean
  /** Whether the page takes the person's input. */
  touchable: boolean
  /** The layer is removed as soon as its page has reported "left". */
  leaving: boolean
  /** Props of the element around the `DesignFrameView`. */
  box: { ref?: Ref<HTMLDivElement>; className: string; 'data-stage-page': 'live' | 'last' }
  onMessage(message: DesignMessage): void
}

interface Options {
  /** Absent while it is being read. */
  page: DesignFrame | undefined
  /** Edit mode is on. */
  edits: boolean
  /** Increase it to draw the page again, for example after a failed edit that the page still shows. */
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
  const { drawn: current, isOutdated } = open
  // Do not reload an outdated page in which the person still works: the newest version will replace it anyway.
  const [drawnReload, setDrawnReload] = useState(reload)
  if (!isOutdated && drawnReload !== reload) setDrawnReload(reload)
  const shown = current && {
    page: current,
    key: `${current.name}:${current.updatedAt}:${current.html.length}:${drawnReload}`,
  }
  /** The version that was drawn last. It covers a newer one until that is drawn too. */
  const [drawn, setDrawn] = useState<typeof shown>()
  const cover = drawn?.key === shown?.key ? undefined : drawn

  const coverBox = useRef<HTMLDivElement>(null)
  /**
   * Moves the focus out of the previous version, which covers the new one. It is about to be removed, and keys pressed
   * in it would be lost.
   */
  const moveFocusOut = () => {
    if (coverBox.current?.contains(document.activeElement))
      coverBox.current.closest<HTMLElement>('[tabindex="-1"]')?.focus({ preventScroll: true })
  }
  const onCovered = useEffectEvent((lastPage: DesignFrame) => open.canGoBack(lastPage) || moveFocusOut())
  useLayoutEffect(() => {
    if (cover) onCovered(cover.page)
  }, [cover])
  /** Removes the previous page, which covers the new one. */
  const uncover = () => {
    moveFocusOut()
    setDrawn(shown)
    open.forgetReplacedPage()
  }
  /** The version for which the cover is being removed. */
  const [uncovered, setUncovered] = useState<string>()
  const leaving = Boolean(cover && shown && uncovered === shown.key)
  /**
   * Removes the previous page, which covers the new one. If the person may have just pressed it, it first gets time to
   * report the press.
   */
  const startUncovering = () => {
    if (cover && open.canGoBack(cover.page)) setUncovered(shown?.key)
    else uncover()
  }
  /** The version whose page has started. A page ignores clicks until then. */
  const [started, setStarted] = useState<string>()
  const coverMs = started === shown?.key ? COVER_MS : START_MS
  const onTimeout = useEffectEvent(() => (leaving ? uncover() : startUncovering()))
  // biome-ignore lint/correctness/useExhaustiveDependencies: the time begins again when the cover is asked to leave
  useEffect(() => {
    if (!cover) return
    const timer = setTimeout(onTimeout, coverMs)
    return () => clearTimeout(timer)
  }, [cover, leaving, coverMs])

  const layers: PageLayer[] = []
  if (cover) {
    const canGoBack = open.canGoBack(cover.page)
    const touchable = canGoBack && !leaving
    layers.push({
      ...cover,
      covers: true,
      touchable,
      leaving,
      box: {
        ref: coverBox,
        className: classes('absolute inset-0 z-1', !touchable && 'pointer-events-none'),
        'data-stage-page': 'last',
      },
      onMessage(message) {
        // The old page may still send edits: its frame reports typed text when it loses the focus.
        if (message.type === 'edit' || message.type === 'key')
          onMessage(...open.handleReplacedMessage(cover.page, message))
        else if (canGoBack && message.type === 'busy' && message.busy) {
          setUncovered(undefined)
          setStarted(undefined) // The version gets a new frame when it is drawn again.
          open.goBack()
          onMessage(cover.page, message)
        } else if (leaving && message.type === 'left') uncover()
      },
    })
  }
  if (shown)
    layers.push({
      ...shown,
      covers: false,
      // A page drops the focus as it starts, and keys pressed then would be lost.
      touchable: !cover || started === shown.key,
      leaving: false,
      box: { className: 'absolute inset-0', 'data-stage-page': 'live' },
      onMessage(message) {
        if (message.type === 'live') setStarted(shown.key)
        else if (message.type === 'deck') startUncovering() // sent when the page has loaded
        onMessage(...open.handleMessage(shown.page, message))
      },
    })
  return { layers, isOutdated }
}
