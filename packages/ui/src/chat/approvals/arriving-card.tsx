import {
  type KeyboardEvent,
  type MouseEvent,
  type MouseEventHandler,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useRef,
} from 'react'
import { arrival } from '../../kit'
import { returnToBox } from '../composer/return-to-box'
import { isBegun } from '../composer/use-writing-place'

type Props = {
  /** Of its drop-in; null when it was there before. */
  step: number | null
  /** Gets the focus when the card goes away with it, unless the person was writing elsewhere. */
  fallbackFocus: RefObject<HTMLElement | null>
  onClickCapture: MouseEventHandler
  children: ReactNode
}

const CARD = '[data-guide=approval-card]'

/** A card that waits for the person. Once it is answered, the person can go on writing. */
export const ArrivingCard = ({ step, fallbackFocus, onClickCapture, children }: Props) => {
  const card = useRef<HTMLDivElement>(null)
  /** Another text that the person has left off for this card, such as a document. */
  const begun = useRef<HTMLElement>(null)
  const noteBegun = ({ currentTarget }: MouseEvent) => {
    const field = document.activeElement
    if (!currentTarget.contains(field)) begun.current = isBegun(field) ? field : null
  }
  const byKey = useRef(false)
  useLayoutEffect(() => {
    const element = card.current
    return () => {
      if (!element?.contains(document.activeElement)) return
      const others = [element.nextElementSibling, element.previousElementSibling]
      // While the card goes, no component hears of a focus, and a sheet's cell has to.
      queueMicrotask(() => {
        if (begun.current?.checkVisibility()) return returnToBox(begun.current)
        // Another Enter is meant for the next card, and would send what stands in the message box.
        const other = others.find((one) => one?.isConnected && one.matches(CARD))
        const next = byKey.current && other?.querySelector('section')
        if (!next) return returnToBox(fallbackFocus.current)
        next.tabIndex = -1
        next.focus()
      })
    }
  }, [fallbackFocus])
  /** Whoever does not answer the card that has the keys, but writes, does so in the message box. */
  const writeOn = ({ target, key, ctrlKey, metaKey }: KeyboardEvent) => {
    const isLetter = key.length === 1 && key !== ' ' && !ctrlKey && !metaKey
    if (isLetter && (target as Element).matches('section')) returnToBox(fallbackFocus.current)
  }
  return (
    <div
      ref={card}
      data-guide="approval-card"
      // The agent waits for it, so it is read out at once.
      aria-live={step === null ? undefined : 'assertive'}
      onMouseDownCapture={noteBegun}
      onKeyDownCapture={writeOn}
      onClickCapture={(event) => {
        byKey.current = event.detail === 0
        onClickCapture(event)
      }}
      {...arrival(step)}
    >
      {children}
    </div>
  )
}
