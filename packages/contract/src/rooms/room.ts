import type { ApprovalStatus } from '../approvals/approval'

/** A person in the room server's replies. */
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
  /** The number of members. */
  members: number
  lastMessageAt?: string | null
}

export interface RoomMember extends RoomPerson {
  /** Joined automatically through the GitHub organisation. */
  auto: boolean
  github?: string | null
  /** The person's PC, and whether it is online. Null or missing when none is registered. */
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
  /** Pass this as `base` to `document_update`. */
  version: number
  /** The name of the person who shared the document. */
  createdBy: string
  updatedAt: string
  speakers: string[]
}

/** The room's copy of an approval that waits on the PC of the person who called the AI. */
export interface RoomApproval {
  id: string
  /** The approval's id on the caller's PC. */
  localId: string
  status: ApprovalStatus
  callerUserId: string
  callerName: string
  pcName: string
  summary: string
}

/** `ok` is false when the card was already decided. */
export type DecidedRoomApproval = RoomApproval & { ok: boolean }

/** A request to the AI that this PC has claimed. */
export interface RoomAiRequest {
  id: string
  roomId: string
  roomName: string
  repo?: string | null
  /** Earlier messages of the room. The kind "document" marks a shared document. */
  context: { name: string; kind: string; body: string }[]
  callerName: string
  text: string
}

export interface GithubLink {
  login: string
  orgs: string[]
}

/** The cloud's tables whose changes affect rooms. */
export const ROOM_TABLES = ['ai_requests', 'messages', 'room_members', 'room_approvals', 'documents'] as const
export type RoomTable = (typeof ROOM_TABLES)[number]

/** Without `roomId`, any room may have changed. */
export interface RoomChange {
  table: RoomTable
  roomId: string | null
}

export type RoomChangeKind = 'messages' | 'members' | 'approvals' | 'documents' | 'rooms'
