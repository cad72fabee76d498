import type { GithubLink, RoomAiRequest, RoomApproval, RoomDocument, RoomFileEntry } from '@pelmoria/contract'
import type { CloudSettings } from '../settings'
import { Tokens } from '../tokens'
import { Documents } from './documents'

/** A room's row in the database. Members and messages are only in the document store. */
export interface RoomRow {
  id: string
  name: string
  repo?: string
  /** The two members of a one-to-one room. */
  pair?: string[]
  invite?: string
}

export interface RequestRow extends Pick<RoomAiRequest, 'id' | 'roomId' | 'text'> {
  callerUserId: string
  pcId: string
  /** The message that called the AI. */
  messageId: string
  open: boolean
}

export const createRoomData = (settings: CloudSettings) => ({
  documents: new Documents(() => Date.now() + settings.roomClockShiftMs),
  rows: new Map<string, RoomRow>(),
  requests: new Map<string, RequestRow>(),
  approvals: new Map<string, RoomApproval & { roomId: string }>(),
  shared: new Map<string, RoomDocument & { roomId: string }>(),
  /** Linked GitHub accounts by user id. */
  github: new Map<string, GithubLink>(),
  /** Tokens of the store's sign-in. Each belongs to a user id. */
  customTokens: new Tokens<string>(),
  refreshTokens: new Tokens<string>(),
  /** The contents of room files by key, in the chunks in which they were uploaded. */
  objects: new Map<string, Buffer[]>(),
  /** What each signed URL allows. */
  grants: new Tokens<{ method: 'GET' | 'PUT'; file: RoomFileEntry }>(),
  /** Set once the storage server is listening. */
  storageOrigin: '',
})

export type RoomData = ReturnType<typeof createRoomData>
