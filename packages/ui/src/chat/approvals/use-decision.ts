import { ROOM_SERVER_DOWN } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef } from 'react'

/** Called with the reason when a decision failed, and with null once that no longer applies. */
export type OnRefused = (message: string | null) => void

/**
 * Sends the decisions of one card and reports a failure until the next decision. When a room's server does not answer,
 * the decision may have arrived all the same. The card then disappears, and the reported failure with it.
 */
export const useDecision = (onRefused?: OnRefused) => {
  const outcomeUnknown = useRef(false)
  const withdrawReport = useEffectEvent(() => outcomeUnknown.current && onRefused?.(null))
  useEffect(() => () => void withdrawReport(), [])

  return async (send: () => Promise<{ message?: string }>): Promise<void> => {
    outcomeUnknown.current = false
    onRefused?.(null)
    try {
      const { message } = await send()
      if (message) onRefused?.(message)
    } catch (error) {
      outcomeUnknown.current = (error as Error).message === ROOM_SERVER_DOWN
      onRefused?.((error as Error).message)
    }
  }
}
