import type { ApprovalStatus } from '../approvals/approval'

/** A person as the room server names them. */
export interface RoomPerson {
  userId: string
  name: string
}

export interface Room {
  id: string
  name: string
  /** "owner/name" of the GitHub repository of a project room. */
  repo?: string | null
  /** The other person of a one-to-one room. */
  dm?: RoomPerson | null
  /** How many there are. */
  members: number
  lastMessageAt?: string | null
}

export interface RoomMember extends RoomPerson {
  /** Joined through the GitHub organisation. */
  auto: boolean
  github?: string | null
  /** Absent when the person has no PC registered. */
  pc?: { on: boolean } | null
}

export interface Teammate extends Omit<RoomMember, 'auto'> {
  dmRoomId?: string | null
}

export interface RoomDocument {
  id: string
  title: string
  /** Markdown. */
  body: string
  /** Goes back as the base of a save. */
  version: number
  /** The name of the person who shared it. */
  createdBy: string
  updatedAt: string
  speakers: string[]
}

/** The room's copy of an approval that waits on the caller's PC. */
export interface RoomApproval {
  id: string
  /** The approval's id on that PC. */
  localId: string
  status: ApprovalStatus
  callerUserId: string
  callerName: string
  pcName: string
  summary: string
}

/** `ok` is false when the card had been decided before. */
export type DecidedRoomApproval = RoomApproval & { ok: boolean }

/** A call of the AI that this PC has claimed. */
export interface RoomAiRequest {
  id: string
  roomId: string
  roomName: string
  repo?: string | null
  /** What was said in the room before; the kind "document" marks a shared document. */
  context: { name: string; kind: string; body: string }[]
  callerName: string
  text: string
}

export interface GithubLink {
  login: string
  orgs: string[]
}

/** The tables of the cloud whose changes concern rooms. */
export const ROOM_TABLES = ['ai_requests', 'messages', 'room_members', 'room_approvals', 'documents'] as const
export type RoomTable = (typeof ROOM_TABLES)[number]

/** Without a room id, any room may have changed. */
export interface RoomChange {
  table: RoomTable
  roomId: string | null
}

export type RoomChangeKind = 'messages' | 'members' | 'approvals' | 'documents' | 'rooms'
