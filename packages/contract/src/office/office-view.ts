// Who works on what: a room for each PC, a table for each project, a seat for each conversation.

export const SEATS_PER_TABLE = 8

export type SeatState = 'approval' | 'error' | 'working' | 'idle'

export interface OfficeSeat {
  /** Null on a teammate's PC, and so is the title. */
  key: string | null
  title: string | null
  state: SeatState
  /** Another agent program that the conversation runs as a command right now. */
  helper: 'codex' | 'gemini' | null
  /** The first line of the oldest waiting approval. */
  ask: string | null
  updatedAt: number
}

export interface OfficeTable {
  /** The project's id, or on a teammate's PC the repository or folder. */
  id: string
  name: string
  seats: OfficeSeat[]
  /** How many of its conversations have no seat. */
  more: number
  /** Teammates do not see it. */
  hidden: boolean
}

export interface OfficeRoom {
  /** "me" for this PC, else the computer's endpoint. */
  id: string
  person: string
  machine: string
  mine: boolean
  /** "connecting" while the team cannot be read. */
  state: 'on' | 'off' | 'connecting'
  /** Only for a computer that is off. */
  lastSeen: number | null
  /** The latest used first. */
  tables: OfficeTable[]
}

export interface OfficeView {
  /** This PC's first. */
  rooms: OfficeRoom[]
  team: string | null
  /** Of the seats in all rooms. */
  counts: Record<SeatState, number>
  at: number
  hiddenRoom: boolean
  hiddenProjects: string[]
}
