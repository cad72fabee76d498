import { type MouseEventHandler, type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react'
import { arrival } from '../../kit'
import { returnToBox } from '../composer/return-to-box'

type Props = {
  /** Of its drop-in; null when it was there before. */
  step: number | null
  /** Gets the focus when the card goes away with it. */
  fallbackFocus: RefObject<HTMLElement | null>
  onClickCapture: MouseEventHandler
  children: ReactNode
}

/** A card that waits for the person. Once it is answered, the person can go on writing. */
export const ArrivingCard = ({ step, fallbackFocus, onClickCapture, children }: Props) => {
  const card = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = card.current
    return () => {
      if (element?.contains(document.activeElement)) returnToBox(fallbackFocus.current)
    }
  }, [fallbackFocus])
  return (
    <div
      ref={card}
      data-guide="approval-card"
      // The agent waits for it, so it is read out at once.
      aria-live={step === null ? undefined : 'assertive'}
      onClickCapture={onClickCapture}
      {...arrival(step)}
    >
      {children}
    </div>
  )
}
