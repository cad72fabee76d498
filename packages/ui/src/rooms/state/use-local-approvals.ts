import type { Approval, EngineClient, EngineEvent } from '@pelmoria/contract'
import { useFollowedState } from '../../client/use-followed-state'

export type LocalApprovals = ReadonlyMap<string, Approval>

const NONE: LocalApprovals = new Map()

const afterEvent = (now: LocalApprovals, key: string, event: EngineEvent): LocalApprovals => {
  if (event.type !== 'approval.requested' && event.type !== 'approval.decided') return now
  const { approval } = event
  if (approval.sessionKey !== key) return now
  const others = [...now].filter(([id]) => id !== approval.id)
  return new Map(event.type === 'approval.requested' ? [...others, [approval.id, approval]] : others)
}

/** The approvals on this PC for which the room's AI waits, by id. */
export const useLocalApprovals = (engine: EngineClient | null, roomId: string): LocalApprovals => {
  const key = `room:${roomId}`
  const [approvals] = useFollowedState(engine, key, {
    known: NONE,
    // Fails if nobody has called the AI in this room from this PC. The map then stays empty.
    ask: async (_, { call }) => {
      const history = await call('session.history', { key, limit: 1 })
      return new Map(history.approvals.map((approval) => [approval.id, approval]))
    },
    apply: (now, event) => afterEvent(now, key, event),
  })
  return approvals
}
