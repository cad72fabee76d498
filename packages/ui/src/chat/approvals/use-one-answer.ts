import { useRef, useState } from 'react'
import { SLOW_MS } from '../slow-line'
import type { CardProps } from './card-props'

/**
 * Lets one answer to a card leave at a time. Over a bad line to another PC it may take long, and a second press could
 * not take it back: the card must not look as if it did.
 */
export const useOneAnswer = (onDecide: CardProps['onDecide']) => {
  const underWay = useRef(false)
  const [sending, setSending] = useState(false)
  const decide: CardProps['onDecide'] = async (decision, updatedInput) => {
    if (underWay.current) return
    underWay.current = true
    const slow = setTimeout(() => setSending(true), SLOW_MS)
    try {
      await onDecide(decision, updatedInput)
    } finally {
      clearTimeout(slow)
      underWay.current = false
      setSending(false)
    }
  }
  return { decide, sending }
}
