import type { Approval, EngineClient } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

export type LocalApprovals = ReadonlyMap<string, Approval>

/** The approvals that the room's AI conversation waits for on this PC, by id. */
export const useLocalApprovals = (engine: EngineClient | null, roomId: string): LocalApprovals => {
  const [approvals, setApprovals] = useState<LocalApprovals>(new Map())
  useEffect(() => {
    if (!engine) return
    const key = `room:${roomId}`
    const pending = new Map<string, Approval>()
    // The history's answer may be older than a decision.
    const decided = new Set<string>()
    let stopped = false
    const show = (...added: Approval[]) => {
      for (const approval of added) pending.set(approval.id, approval)
      if (!stopped) setApprovals(new Map([...pending].filter(([id]) => !decided.has(id))))
    }
    engine.call('session.history', { key, limit: 1 }).then(
      (history) => show(...history.approvals),
      () => {}, // nobody has called the AI in this room from this PC
    )
    const stop = engine.onEvent((event) => {
      if (event.type !== 'approval.requested' && event.type !== 'approval.decided') return
      if (event.approval.sessionKey !== key) return
      if (event.type === 'approval.decided') decided.add(event.approval.id)
      show(event.approval)
    })
    return () => {
      stopped = true
      stop()
    }
  }, [engine, roomId])
  return approvals
}
