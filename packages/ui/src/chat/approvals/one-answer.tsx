import { type ReactNode, useRef, useState } from 'react'
import { Notice } from '../../kit'
import { SLOW_MS } from '../slow-line'
import { CHAT_COPY } from '../texts'

type Props<Answer extends unknown[]> = {
  /** May give a promise that lasts until the answer has arrived, or failed to. */
  onAnswer: (...answer: Answer) => unknown
  /** The card, which gets the function to answer with. */
  children: (answer: (...answer: Answer) => Promise<void>) => ReactNode
}

/**
 * Lets one answer to a card leave at a time. Over a bad line it may take long, and a second press could not take it
 * back: the card must not look as if it did.
 */
export const OneAnswer = <Answer extends unknown[]>({ onAnswer, children }: Props<Answer>) => {
  const underWay = useRef(false)
  const [sending, setSending] = useState(false)
  const answer = async (...given: Answer) => {
    if (underWay.current) return
    underWay.current = true
    const slow = setTimeout(() => setSending(true), SLOW_MS)
    try {
      await onAnswer(...given)
    } finally {
      clearTimeout(slow)
      underWay.current = false
      setSending(false)
    }
  }
  return (
    <>
      <div inert={sending} className="inert:opacity-60">
        {children(answer)}
      </div>
      {sending && (
        <Notice tone="waiting" className="mt-2">
          {CHAT_COPY.sending}
        </Notice>
      )}
    </>
  )
}
