import { type RefObject, useLayoutEffect, useRef } from 'react'

/** The scroll position: a document's name and the index of its first visible block. */
export interface DocPlace {
  name: string
  block: number
}

interface Props {
  name: string
  place: RefObject<DocPlace | undefined>
}

const blocksIn = (view: Element): Element[] =>
  [...(view.querySelector('.chat-markdown')?.children ?? [])].filter((block) => block.clientHeight > 0)

/**
 * Restores the scroll position when another view of the same document opens. Render it directly in the scrolling
 * element.
 */
export const KeptPlace = ({ name, place }: Props) => {
  const mark = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const view = mark.current?.parentElement
    if (!view) return
    const block = place.current?.name === name ? place.current.block : 0
    place.current = { name, block }
    const stop = block > 0 ? showBlock(view, block) : undefined
    // Not on unmount: a notice above the view may just have disappeared and moved it.
    const remember = () => {
      const { top } = view.getBoundingClientRect()
      const first = blocksIn(view).findIndex((one) => one.getBoundingClientRect().bottom > top)
      place.current = { name, block: Math.max(first, 0) }
    }
    view.addEventListener('scrollend', remember)
    return () => {
      view.removeEventListener('scrollend', remember)
      stop?.()
    }
  }, [name, place])
  return <span ref={mark} hidden />
}

/**
 * Scrolls to a block and keeps it there while the document and its pictures load. Stops as soon as the person scrolls,
 * clicks or types.
 */
const showBlock = (view: Element, at: number) => {
  let shown: Element | undefined
  const align = () => shown?.scrollIntoView()
  const show = () => {
    shown = blocksIn(view)[at]
    if (!shown) return
    drawn.disconnect()
    align()
    // In the editor also move the caret, which the editor has put at the start when it took the focus.
    if (shown.closest('[contenteditable="true"]')) {
      requestAnimationFrame(() => {
        if (shown && view.contains(document.activeElement)) getSelection()?.collapse(shown, 0)
      })
    }
  }
  const drawn = new MutationObserver(show)
  const stop = () => {
    drawn.disconnect()
    view.removeEventListener('load', align, true)
    for (const type of ACTIONS) view.removeEventListener(type, stop)
  }
  drawn.observe(view, { childList: true, subtree: true })
  view.addEventListener('load', align, true)
  for (const type of ACTIONS) view.addEventListener(type, stop)
  show()
  return stop
}
const ACTIONS = ['wheel', 'pointerdown', 'keydown']
