import { useLayoutEffect, useRef } from 'react'
import { classes } from './classes'
import { placeHighlight } from './place-highlight'

const CHOSEN = ':scope > :is([aria-selected="true"], [aria-pressed="true"])'

/** A highlight that slides to the selected item. Render it directly in the items' positioned container. */
export const SlideThumb = ({ className }: { className?: string }) => {
  const ref = useRef<HTMLSpanElement>(null)

  useLayoutEffect(() => {
    const thumb = ref.current
    const container = thumb?.parentElement
    if (!thumb || !container) return

    const moveToChosen = () => {
      const item = container.querySelector<HTMLElement>(CHOSEN)
      if (item) placeHighlight(thumb, item.offsetLeft, item.offsetTop, item.offsetWidth, item.offsetHeight)
      else delete thumb.dataset.shown
    }
    container.style.isolation = 'isolate' // the highlight's z-index is negative
    moveToChosen()

    const marks = new MutationObserver(moveToChosen)
    marks.observe(container, {
      subtree: true,
      childList: true,
      attributeFilter: ['aria-selected', 'aria-pressed'],
    })
    const size = new ResizeObserver(moveToChosen)
    size.observe(container)
    return () => {
      marks.disconnect()
      size.disconnect()
    }
  }, [])

  return <span ref={ref} className={classes('highlight slide-thumb', className)} aria-hidden="true" />
}
