import {
  type MouseEventHandler,
  type ReactNode,
  type RefObject,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import { arrival } from '../../kit'
import { returnToBox } from '../composer/return-to-box'
import { useWritingPlace } from '../composer/use-writing-place'

type Props = {
  /** Of its drop-in; null when it was there before. */
  step: number | null
  /** Gets the focus when the card goes away with it, unless the person has left off writing elsewhere. */
  fallbackFocus: RefObject<HTMLElement | null>
  onClickCapture: MouseEventHandler
  children: ReactNode
}

/** A card that waits for the person. Once it is answered, the person can go on writing. */
export const ArrivingCard = ({ step, fallbackFocus, onClickCapture, children }: Props) => {
  const card = useRef<HTMLDivElement>(null)
  const writing = useWritingPlace()
  const writeOn = useEffectEvent(() => {
    const place = writing.place()
    // Nothing was begun in an empty message box of another conversation.
    returnToBox(place?.matches(':not(:placeholder-shown)') ? place : fallbackFocus.current)
  })
  useLayoutEffect(() => {
    const element = card.current
    return () => {
      // While the card goes, no component hears of a focus, and a sheet's cell has to.
      if (element?.contains(document.activeElement)) queueMicrotask(writeOn)
    }
  }, [])
  return (
    <div
      ref={card}
      data-guide="approval-card"
      // The agent waits for it, so it is read out at once.
      aria-live={step === null ? undefined : 'assertive'}
      // What is written in the card goes with it.
      onMouseDownCapture={({ currentTarget }) =>
        currentTarget.contains(document.activeElement) || writing.note()
      }
      onClickCapture={onClickCapture}
      {...arrival(step)}
    >
      {children}
    </div>
  )
}
