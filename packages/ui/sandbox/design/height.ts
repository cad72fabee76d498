import { DESIGN_VIEW_HEIGHT } from '@pelmoria/contract'
import { documentHeight, viewSize } from './elements'
import { postToHost } from './host'
import { addRules } from './styles'
import { fixViewUnits } from './view-units'

const MAX_SIMULATED_SCROLLS = 5

/** The window height that the design's scripts see, where it differs from the frame's height. */
let fakeInnerHeight: number | undefined

/** Returns a function that measures the page and reports its height when it has changed. */
export const heightReporter = (autoHeight: boolean): (() => void) => {
  let reported = 0
  const measure = autoHeight ? autoHeightMeasure() : documentHeight
  const report = () => {
    const height = measure()
    if (height === reported) return
    reported = height
    postToHost({ type: 'height', height })
  }
  if (autoHeight) {
    // A late stylesheet can change the page's height without resizing a root of fixed height, so the `ResizeObserver`
    // would miss it.
    document.addEventListener('load', report, true)
    new MutationObserver(report).observe(document.head, { childList: true, subtree: true })
    Reflect.defineProperty(window, 'innerHeight', { get: () => fakeInnerHeight ?? viewSize().h })
    let scrolls = 0
    addEventListener('resize', () => {
      // Limited, since an endless list loads more each time.
      if (scrolls++ < MAX_SIMULATED_SCROLLS) simulateScroll()
      report()
    })
  }
  return report
}

/**
 * Measures the page for a host that sets the frame to the reported height, which in turn changes the next measurement.
 */
const autoHeightMeasure = (): (() => number) => {
  // Until the frame has grown to the page's height, a scroll bar would change the layout.
  addRules(':root { scrollbar-width: none }')
  let last = { height: DESIGN_VIEW_HEIGHT, view: 0, overflow: 0, content: 0 }
  /** How often in a row the page grew after its frame did. If this repeats, its height depends on the frame's. */
  let growthsInARow = 0

  return () => {
    fixViewUnits()
    const view = viewSize().h
    const content = Math.ceil(document.documentElement.getBoundingClientRect().height)
    const overflow = documentHeight() - view
    const grewByItself = view === last.view && content !== last.content
    if (overflow <= 0 || grewByItself) growthsInARow = 0
    else if (view > last.view && last.overflow > 0) growthsInARow++
    if (growthsInARow > 1 && fakeInnerHeight === undefined) {
      // Show scripts a fixed window height. Those that give it to an element do so again on "resize".
      fakeInnerHeight = DESIGN_VIEW_HEIGHT
      queueMicrotask(() => dispatchEvent(new Event('resize')))
    }

    let { height } = last
    // If a script derives a size from the view, the page is always higher than the frame. Stop after two such rounds; a
    // single one may be a picture that just loaded.
    if (overflow > 0 && growthsInARow < 2) height = view + overflow
    // The document is never shorter than the frame, so compare its content, which can shrink when styles arrive from a
    // CDN.
    if (overflow <= 0 && content < last.content) height = Math.max(content, DESIGN_VIEW_HEIGHT)
    last = { height, view, overflow, content }
    return height
  }
}

/**
 * Triggers scripts that reveal content on scroll. The frame shows the whole page and never scrolls. So for one
 * artificial scroll event, scripts see a window that ends far below the page.
 */
const simulateScroll = () => {
  const before = fakeInnerHeight
  fakeInnerHeight = 2 * viewSize().h
  document.dispatchEvent(new Event('scroll', { bubbles: true }))
  fakeInnerHeight = before
}
