import { useState } from 'react'
import { useOutsideState } from '../../kit'

type Listener = (approvalId: string, value: unknown) => void

const begun = new Map<string, unknown>()
const listeners = new Set<Listener>()

/** Hears of everything that is begun on a card; the answer stops it. */
export const onBegun = (listener: Listener) => {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const begin: Listener = (approvalId, value) => {
  begun.set(approvalId, value)
  for (const listener of listeners) listener(approvalId, value)
}

/** For a card that is answered, since it may have held a secret. */
export const forgetBegun = (approvalId: string) => void begun.delete(approvalId)

/** What the person has begun on a card. It outlives the chat, which they may leave to look something up. */
export const useBegun = <Value>(approvalId: string, first: () => Value) => {
  const [start] = useState(first)
  const read = () => (begun.has(approvalId) ? (begun.get(approvalId) as Value) : start)
  const value = useOutsideState(onBegun, read)
  return [value, (next: Value) => begin(approvalId, next)] as const
}
