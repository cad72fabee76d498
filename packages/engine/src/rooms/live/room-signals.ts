import type { RoomSignal } from './live-session'

const SIGNALS = ['members', 'documents', 'approvals'] as const

/** The fields of a room's document that show what has changed. */
export interface RoomMarks {
  /** One counter for each kind of change. Counters only increase. */
  sig: Record<string, unknown>
  lastMessageAt: string | null
}

const count = ({ sig }: RoomMarks, name: string): number => (typeof sig[name] === 'number' ? sig[name] : 0)

/** Returns what changed between two states of the person's rooms. `ai` lists the rooms with a new request to the AI. */
export const roomSignals = (before: Map<string, RoomMarks>, now: Map<string, RoomMarks>) => {
  const signals: RoomSignal[] = []
  const ai: string[] = []
  for (const [roomId, marks] of now) {
    const old = before.get(roomId)
    if (!old) continue
    const grew = (name: string) => count(marks, name) > count(old, name)
    signals.push(...SIGNALS.filter(grew).map((what) => ({ roomId, what })))
    if (grew('ai')) ai.push(roomId)
    if (marks.lastMessageAt !== old.lastMessageAt) signals.push({ roomId, what: 'messages' })
  }
  const sameRooms = before.size === now.size && [...now.keys()].every((roomId) => before.has(roomId))
  if (!sameRooms) signals.push({ roomId: null, what: 'rooms' })
  return { signals, ai }
}
