import { type RefObject, useLayoutEffect, useRef } from 'react'

/**
 * The scroll position: a document's name, the index of its first visible block, and that of the row or list item in it;
 * -1 for the start of the block.
 */
export interface DocPlace {
  name: string
  block: number
  part: number
}

interface Props {
  name: string
  place: RefObject<DocPlace | undefined>
}

const blocksIn = (view: Element): Element[] =>
  [...(view.querySelector('.chat-markdown')?.children ?? [])].filter((block) => block.clientHeight > 0)

/** The rows or list items of a block. A long table or list is a single block, too large to mark a place. */
const partsIn = (block: Element | undefined): Element[] => [...(block?.querySelectorAll('tr, li') ?? [])]

/**
 * Restores the scroll position when another view of the same document opens. Render it directly in the scrolling
 * element.
 */
export const KeptPlace = ({ name, place }: Props) => {
  const mark = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const view = mark.current?.parentElement
    if (!view) return
    if (place.current?.name !== name) place.current = { name, block: 0, part: -1 }
    const { block, part } = place.current
    const stop = block > 0 || part > 0 ? showPlace(view, block, part) : undefined
    // Runs after each scroll. On unmount it would be too late: a notice above the view may have disappeared and moved
    // it.
    const storePlace = () => {
      const top = view.getBoundingClientRect().top + view.clientTop
      const blocks = blocksIn(view)
      const block = blocks.findIndex((one) => one.getBoundingClientRect().bottom > top)
      const part = partsIn(blocks[block]).findLastIndex((one) => one.getBoundingClientRect().top < top + 1)
      place.current = { name, block: Math.max(block, 0), part }
    }
    view.addEventListener('scrollend', storePlace)
    return () => {
      view.removeEventListener('scrollend', storePlace)
      stop?.()
    }
  }, [name, place])
  return <span ref={mark} hidden />
}

/**
 * Scrolls to a place and keeps it there while the document and its pictures load. Stops as soon as the person scrolls,
 * clicks or types.
 */
const showPlace = (view: Element, blockIndex: number, partIndex: number) => {
  let shown: Element | undefined
  const align = () => shown?.scrollIntoView()
  const show = () => {
    const block = blocksIn(view)[blockIndex]
    const parts = partsIn(block)
    shown = parts[partIndex] ?? block
    if (!shown) return
    if (partIndex < parts.length) observer.disconnect() // the place has loaded
    align()
    // In the editor also move the caret, which the editor has put at the start when it took the focus.
    if (shown.closest('[contenteditable="true"]')) {
      requestAnimationFrame(() => {
        if (shown && view.contains(document.activeElement)) getSelection()?.collapse(shown, 0)
      })
    }
  }
  const observer = new MutationObserver(show)
  const stop = () => {
    observer.disconnect()
    view.removeEventListener('load', align, true)
    for (const type of ACTIONS) view.removeEventListener(type, stop)
  }
  observer.observe(view, { childList: true, subtree: true })
  view.addEventListener('load', align, true)
  for (const type of ACTIONS) view.addEventListener(type, stop)
  show()
  return stop
}
const ACTIONS = ['wheel', 'pointerdown', 'keydown']
