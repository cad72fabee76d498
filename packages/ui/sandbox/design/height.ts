import { DESIGN_VIEW_HEIGHT } from '@pelmoria/contract'
import { documentHeight, viewSize } from './elements'
import { tell } from './host'
import { addRules } from './styles'
import { fixViewUnits } from './view-units'

const SCROLLS = 5

/** The window's height as the design's scripts read it, where that is not the frame's. */
let scriptsView: number | undefined

/** Gives the function that measures the page and reports a changed height. */
export const heightReporter = (autoHeight: boolean): (() => void) => {
  let told = 0
  const measure = autoHeight ? autoHeightMeasure() : documentHeight
  const report = () => {
    const height = measure()
    if (height === told) return
    told = height
    tell({ type: 'height', height })
  }
  if (autoHeight) {
    // Late stylesheets change a page whose root has a fixed height without changing the root's size.
    document.addEventListener('load', report, true)
    new MutationObserver(report).observe(document.head, { childList: true, subtree: true })
    Reflect.defineProperty(window, 'innerHeight', { get: () => scriptsView ?? viewSize().h })
    let scrolls = 0
    addEventListener('resize', () => {
      // An endless list would load more each time.
      if (scrolls++ < SCROLLS) seemToScroll()
      report()
    })
  }
  return report
}

/** Measures for a host that makes the frame as high as it is told, which changes the next measurement. */
const autoHeightMeasure = (): (() => number) => {
  // The frame is about to show everything, and a scroll bar would change the layout until then.
  addRules(':root { scrollbar-width: none }')
  let last = { height: DESIGN_VIEW_HEIGHT, view: 0, overflow: 0, content: 0 }
  /** How often in a row the page has grown along with its frame. */
  let chases = 0

  return () => {
    fixViewUnits()
    const view = viewSize().h
    const content = Math.ceil(document.documentElement.getBoundingClientRect().height)
    const overflow = documentHeight() - view
    const grewByItself = view === last.view && content !== last.content
    if (overflow <= 0 || grewByItself) chases = 0
    else if (view > last.view && last.overflow > 0) chases++
    if (chases > 1 && scriptsView === undefined) {
      // A script makes an element as high as the window, and does so again when that has changed.
      scriptsView = DESIGN_VIEW_HEIGHT
      queueMicrotask(() => dispatchEvent(new Event('resize')))
    }

    let { height } = last
    // A size that a script takes from the view outruns every frame. Once may be chance: a picture that just came.
    if (overflow > 0 && chases < 2) height = view + overflow
    // The document is never lower than the frame, but its content gets lower when a CDN's styles arrive.
    if (overflow <= 0 && content < last.content) height = Math.max(content, DESIGN_VIEW_HEIGHT)
    last = { height, view, overflow, content }
    return height
  }
}

/**
 * Nothing scrolls in a frame that shows everything, so what appears on scrolling would never appear. It does so some way
 * into the window, which therefore seems to reach far beyond the page's end.
 */
const seemToScroll = () => {
  const before = scriptsView
  scriptsView = 2 * viewSize().h
  document.dispatchEvent(new Event('scroll', { bubbles: true }))
  scriptsView = before
}
