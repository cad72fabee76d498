import { type RefObject, useEffect, useEffectEvent } from 'react'
import { Button } from '../kit'
import { anchorOf } from './messages/anchor'
import { CHAT_COPY } from './texts'

interface Props {
  messageId: string
  scroller: RefObject<HTMLElement | null>
  onPick: () => void
  /** Called once the answer's first line is in view or above it. */
  onSeen: () => void
}

/** A button that takes a reader who is further up to a new answer. Remount it when other messages are rendered. */
export const NewAnswerButton = ({ messageId, scroller, onPick, onSeen }: Props) => {
  const seen = useEffectEvent(onSeen)
  useEffect(() => {
    const answer = document.getElementById(anchorOf(messageId))
    if (!answer) return
    const observer = new IntersectionObserver((changes) => changes.at(-1)?.isIntersecting && seen(), {
      root: scroller.current,
      rootMargin: '1000000px 0px -24px', // counts whatever is above the view as in view
    })
    observer.observe(answer)
    return () => observer.disconnect()
  }, [messageId, scroller])
  return (
    <Button
      variant="outline"
      size="sm"
      onClick={onPick}
      className="absolute bottom-3 left-1/2 z-10 -translate-x-1/2 shadow-float"
    >
      {CHAT_COPY.newAnswer}
    </Button>
  )
}
