import {
  fields,
  type OfficeSeat,
  type OfficeTable,
  SEATS_PER_TABLE,
  type SeatState,
  text,
} from '@pelmoria/contract'
import { cut, localTime } from '../core'
import { leaf } from '../network'
import type { SessionSummary } from '../sessions'

const RANK: Record<SeatState, number> = { approval: 0, error: 1, working: 2, idle: 3 }
const ASK_LENGTH = 80

/** `card` is the conversation's oldest pending approval. */
export const seatOf = (session: SessionSummary, card?: { summary: string }): OfficeSeat => ({
  key: session.key,
  title: session.title,
  state: card ? 'approval' : stateOf(session),
  helper: helperOf(session.runningTool),
  ask: card ? cut(card.summary.split(/\r?\n/)[0] ?? '', ASK_LENGTH) : null,
  updatedAt: session.updatedAt,
})

const stateOf = ({ lastTurnFailed, phase }: SessionSummary): SeatState => {
  if (lastTurnFailed) return 'error'
  return phase === 'starting' || phase === 'running' ? 'working' : 'idle'
}

/** Returns which other agent the conversation's current command runs, if any. */
export const helperOf = (tool: SessionSummary['runningTool']): OfficeSeat['helper'] => {
  if (tool?.name !== 'Bash') return null
  const [word = ''] = (text(fields(tool.input).command) ?? '').trim().split(/\s/, 1)
  const program = leaf(word).replace(/\.(exe|cmd)$/i, '')
  return program === 'codex' || program === 'gemini' ? program : null
}

/** The conversations shown at a table: the most urgent first, and idle ones only if they were used today. */
export const pickSeats = (all: readonly OfficeSeat[], now: number): Pick<OfficeTable, 'seats' | 'more'> => {
  const [today, tomorrow] = [localTime(now, 0), localTime(now, 1)]
  const seats = all
    .filter(({ state, updatedAt }) => state !== 'idle' || (updatedAt >= today && updatedAt < tomorrow))
    .sort((a, b) => RANK[a.state] - RANK[b.state] || b.updatedAt - a.updatedAt)
    .slice(0, SEATS_PER_TABLE)
  return { seats, more: all.length - seats.length }
}

/** A table for each group that has conversations, the latest used first. */
export const tablesOf = (groups: readonly Omit<OfficeTable, 'more'>[], now: number): OfficeTable[] =>
  groups
    .filter(({ seats }) => seats.length > 0)
    .map((group) => ({ group, at: group.seats.reduce((at, seat) => Math.max(at, seat.updatedAt), 0) }))
    .sort((a, b) => b.at - a.at)
    .map(({ group }) => ({ ...group, ...pickSeats(group.seats, now) }))
