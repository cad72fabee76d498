import { type RefObject, useLayoutEffect, useRef } from 'react'

/** The document's block at the top of the view. */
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

/** Stands in a view of the document that scrolls, and opens it at the place where the view before it was left. */
export const KeptPlace = ({ name, place }: Props) => {
  const mark = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const view = mark.current?.parentElement
    if (!view) return
    const { name: last, block = 0 } = place.current ?? {}
    const stop = last === name && block > 0 ? showBlock(view, block) : undefined
    return () => {
      stop?.()
      const { top } = view.getBoundingClientRect()
      const first = blocksIn(view).findIndex((one) => one.getBoundingClientRect().bottom > top)
      place.current = { name, block: Math.max(first, 0) }
    }
  }, [name, place])
  return <span ref={mark} hidden />
}

/** The view draws a long document piece by piece. Whoever scrolls or types meanwhile stays where they are. */
const showBlock = (view: Element, at: number) => {
  const drawn = new MutationObserver(() => show())
  const stop = () => {
    drawn.disconnect()
    for (const type of ACTIONS) view.removeEventListener(type, stop)
  }
  const show = () => {
    const block = blocksIn(view)[at]
    if (!block) return
    stop()
    block.scrollIntoView()
    // In the editor also the caret, which that has put at the start as it took the focus.
    if (block.closest('[contenteditable="true"]')) {
      requestAnimationFrame(() => getSelection()?.collapse(block, 0))
    }
  }
  for (const type of ACTIONS) view.addEventListener(type, stop)
  drawn.observe(view, { childList: true, subtree: true })
  show()
  return stop
}
const ACTIONS = ['wheel', 'pointerdown', 'keydown']
