import type { GithubLink, RoomAiRequest, RoomApproval, RoomDocument, RoomFileEntry } from '@pelmoria/contract'
import type { CloudSettings } from '../settings'
import { Tokens } from '../tokens'
import { Documents } from './documents'

/** What the database knows of a room. Its members and messages live only in the document store. */
export interface RoomRow {
  id: string
  name: string
  repo?: string
  /** The two people of a one-to-one room. */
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
  /** By user id. */
  github: new Map<string, GithubLink>(),
  /** The store's sign-in; each token stands for a user id. */
  customTokens: new Tokens<string>(),
  refreshTokens: new Tokens<string>(),
  /** The bytes of room files by their key, in the pieces in which they came. */
  objects: new Map<string, Buffer[]>(),
  /** What the signature of a storage address allows. */
  grants: new Tokens<{ method: 'GET' | 'PUT'; file: RoomFileEntry }>(),
  /** Known once the storage listens. */
  storageOrigin: '',
})

export type RoomData = ReturnType<typeof createRoomData>
