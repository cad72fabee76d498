import type {
  ApprovalDecision,
  ApprovalStatus,
  DecidedRoomApproval,
  GithubLink,
  RoomAiRequest,
  RoomCall,
  RoomChange,
} from '@pelmoria/contract'
import type { RoomLive } from './room-live'

interface SharedDocument {
  roomId: string
  title: string
  body: string
  speakers: string[]
  kind: 'minutes' | 'note'
}

/** The cloud's room server, as the engine sees it. The remote host builds it. */
export interface RoomServer {
  /** Null while signed out; `pcId` is null until this PC is registered. */
  me(): { userId: string; pcId: string | null } | null
  /** The person's open requests for this PC, including those that it has already claimed. */
  claim(): Promise<RoomAiRequest[]>
  /** Returns the id of the posted message, if the cloud names it. */
  answer(
    request: string,
    body: string,
    meta: { accountLabel: string | null },
  ): Promise<{ id: string } | undefined>
  fail(request: string, reason: 'interrupted' | 'failed'): Promise<void>
  /** Returns the id of the card in the room. */
  openApproval(request: string, summary: string, localId: string): Promise<string>
  closeApproval(id: string): Promise<void>
  decideApproval(id: string, decision: ApprovalDecision): Promise<DecidedRoomApproval>
  approvalStatus(ids: string[]): Promise<{ id: string; status: ApprovalStatus }[]>
  shareDocument(document: SharedDocument): Promise<{ id: string }>
  linkGithub(token: string): Promise<GithubLink>
  call: RoomCall
  readonly live?: RoomLive
  onChange(listener: (change: RoomChange) => void): () => void
  /** Starts or stops the change feed after a sign-in or sign-out. */
  refresh(): void
  stop(): void
}
