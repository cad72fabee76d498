import { useState } from 'react'

const begun = new Map<string, unknown>()

/** What the person has begun on a card. It outlives the chat, which they may leave to look something up. */
export const useBegun = <Value>(approvalId: string, first: () => Value) => {
  const [value, setValue] = useState(() =>
    begun.has(approvalId) ? (begun.get(approvalId) as Value) : first(),
  )
  const change = (next: Value) => {
    begun.set(approvalId, next)
    setValue(next)
  }
  return [value, change] as const
}
