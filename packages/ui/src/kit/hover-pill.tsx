import { useLayoutEffect, useRef } from 'react'
import { classes } from './classes'
import { placeHighlight } from './place-highlight'

const UNMARKED = '[role="menu"] *, [aria-current="page"], [aria-selected="true"], [aria-pressed="true"]'

/**
 * A highlight that slides to the row (class "pill-row") under the pointer. Render it directly in the rows' container.
 */
export const HoverPill = ({ className }: { className?: string }) => {
  const ref = useRef<HTMLSpanElement>(null)

  useLayoutEffect(() => {
    const pill = ref.current
    const container = pill?.parentElement
    if (!pill || !container) return
    const hide = () => delete pill.dataset.shown
    let marked: Element | undefined

    const place = (row: Element) => {
      if (row.matches(UNMARKED)) return hide()
      const box = row.getBoundingClientRect()
      const frame = container.getBoundingClientRect()
      const left = box.left - frame.left - container.clientLeft + container.scrollLeft
      const top = box.top - frame.top - container.clientTop + container.scrollTop
      placeHighlight(pill, left, top, box.width, box.height)
    }
    const moveToRow = (event: PointerEvent) => {
      if (event.pointerType === 'touch' || !(event.target instanceof Element)) return
      const row = event.target.closest('.pill-row')
      if (row && container.contains(row)) {
        marked = row
        place(row)
      } else if (!marked?.isConnected) hide() // Between two rows the highlight stays where it is.
    }
    // An animation, of this row or of others, may have moved the row since it was highlighted.
    const realign = () => {
      if (marked?.isConnected && 'shown' in pill.dataset) place(marked)
    }

    container.dataset.hoverPill = ''
    container.addEventListener('pointerover', moveToRow)
    container.addEventListener('pointerleave', hide)
    container.addEventListener('animationend', realign)
    container.addEventListener('transitionend', realign)
    return () => {
      delete container.dataset.hoverPill
      container.removeEventListener('pointerover', moveToRow)
      container.removeEventListener('pointerleave', hide)
      container.removeEventListener('animationend', realign)
      container.removeEventListener('transitionend', realign)
    }
  }, [])

  return <span ref={ref} className={classes('highlight hover-pill', className)} aria-hidden="true" />
}
