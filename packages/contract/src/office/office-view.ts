// The office shows who works on what: a room for each PC, a table for each project, a seat for each conversation.

export const SEATS_PER_TABLE = 8

export type SeatState = 'approval' | 'error' | 'working' | 'idle'

export interface OfficeSeat {
  /** Key and title are null on a teammate's PC. */
  key: string | null
  title: string | null
  state: SeatState
  /** The other agent program that the conversation's agent is running as a command. */
  helper: 'codex' | 'gemini' | null
  /** The first line of the oldest waiting approval. */
  ask: string | null
  updatedAt: number
}

export interface OfficeTable {
  /** The project's id; on a teammate's PC, the repository or folder. */
  id: string
  name: string
  seats: OfficeSeat[]
  /** The number of conversations without a seat. */
  more: number
  /** Hidden from teammates. */
  hidden: boolean
}

export interface OfficeRoom {
  /** "me" for this PC, otherwise the computer's id in the team directory. */
  id: string
  person: string
  machine: string
  mine: boolean
  /** "connecting" while the team's state cannot be read. */
  state: 'on' | 'off' | 'connecting'
  /** Set only while the computer is offline. */
  lastSeen: number | null
  /** Last used first. */
  tables: OfficeTable[]
}

export interface OfficeView {
  /** This PC's room first. */
  rooms: OfficeRoom[]
  team: string | null
  /** Number of seats by state, in all rooms. */
  counts: Record<SeatState, number>
  at: number
  hiddenRoom: boolean
  hiddenProjects: string[]
}
