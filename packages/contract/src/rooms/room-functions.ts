import type { ApprovalDecision, ApprovalStatus } from '../approvals/approval'
import type {
  DecidedRoomApproval,
  GithubLink,
  Room,
  RoomAiRequest,
  RoomDocument,
  RoomMember,
  Teammate,
} from './room'
import type { RoomMessageView } from './room-message'

/** The cloud could not be reached, or did not respond in time. */
export const ROOM_SERVER_DOWN = '서버에 연결하지 못했어요 · 잠시 뒤 다시 해 주세요'

/** The functions of the cloud's room server that pages may call: name, arguments, result. */
export interface RoomFunctions {
  /** Last active first. Null means no rooms. */
  room_list: (a: object) => Room[] | null
  room_create: (a: { name: string }) => Room
  room_rename: (a: object) => unknown
  room_members: (a: { room: string }) => RoomMember[]
  /** `renew` invalidates the previous token. */
  room_invite: (a: { room: string; renew: boolean }) => { token: string }
  room_join: (a: { token: string }) => Room
  room_leave: (a: { room: string }) => unknown
  room_remove_member: (a: object) => unknown
  /** The oldest first. */
  room_messages: (a: { room: string; before: string | null; max: number }) => RoomMessageView[]
  /** Texts that mention the AI can be sent only with this function. */
  room_send: (a: { room: string; body: string }) => unknown
  room_approval_decide: (a: { id: string; decision: ApprovalDecision }) => DecidedRoomApproval
  document_list: (a: { room: string }) => RoomDocument[]
  document_get: (a: { id: string }) => RoomDocument
  /** Fails with "document_conflict" when the document has changed since version `base`. */
  document_update: (a: { id: string; title: string; body: string; base: number }) => RoomDocument
  /** Fails with "not_in_org" when the person is not a member of the repository's GitHub organisation. */
  project_room: (a: { repo: string }) => Room
  github_me: (a: object) => GithubLink | null
  teammates: (a: object) => Teammate[]
  dm_open: (a: { who: string }) => Room
}

/** The functions that only the engine calls. */
export interface RoomEngineFunctions {
  ai_claim: (a: { pc: string; context_max: number }) => RoomAiRequest[] | null
  ai_answer: (a: { request: string; body: string; meta: { accountLabel: string | null } }) => {
    id?: string
  } | null
  ai_fail: (a: { request: string; reason: 'interrupted' | 'failed' }) => unknown
  room_approval_open: (a: { request: string; summary: string; local_id: string }) => { id: string }
  room_approval_close: (a: { id: string }) => unknown
  room_approval_status: (a: { ids: string[] }) => { id: string; status: ApprovalStatus }[]
  document_share: (a: {
    room: string
    title: string
    body: string
    speakers: string[]
    source_pc: string | null
    kind: 'minutes' | 'note'
  }) => { id: string }
}

export type RoomFn = keyof RoomFunctions
export type RoomFnArgs<F extends RoomFn> = Parameters<RoomFunctions[F]>[0]
export type RoomFnAnswer<F extends RoomFn> = ReturnType<RoomFunctions[F]>
export type RoomCall = <F extends RoomFn>(fn: F, args: RoomFnArgs<F>) => Promise<RoomFnAnswer<F>>

export const ROOM_FNS: readonly RoomFn[] = [
  'room_list',
  'room_create',
  'room_rename',
  'room_members',
  'room_invite',
  'room_join',
  'room_leave',
  'room_remove_member',
  'room_messages',
  'room_send',
  'room_approval_decide',
  'document_list',
  'document_get',
  'document_update',
  'project_room',
  'github_me',
  'teammates',
  'dm_open',
]
