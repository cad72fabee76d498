import type { ApprovalDecision, EngineClient, RoomCall, RoomEvents } from '@pelmoria/contract'
import { engineLive, type LiveClient } from './engine-live'
import { WEB_ORIGIN } from './web-origin'

interface Options {
  call: RoomCall
  me: () => Promise<{ userId: string | null }>
  onChange: (listener: (change: RoomEvents['rooms.changed']) => void) => () => void
  live?: LiveClient
}

const MESSAGES_PAGE = 100

export type RoomsApi = ReturnType<typeof createRoomsApi>

/** All calls of a page that concern team rooms. */
export const createRoomsApi = ({ call, me, onChange, live }: Options) => ({
  me,
  onChange,
  live,
  list: async () => (await call('room_list', {})) ?? [],
  create: (name: string) => call('room_create', { name }),
  members: (room: string) => call('room_members', { room }),
  messages: (room: string, before: string | null = null) =>
    call('room_messages', { room, before, max: MESSAGES_PAGE }),
  send: (room: string, body: string) => call('room_send', { room, body }),
  invite: (room: string, renew = false) => call('room_invite', { room, renew }),
  inviteUrl: (token: string) => `${WEB_ORIGIN}/?join=${encodeURIComponent(token)}`,
  join: (token: string) => call('room_join', { token }),
  leave: async (room: string) => {
    await call('room_leave', { room })
  },
  decide: (id: string, decision: ApprovalDecision) => call('room_approval_decide', { id, decision }),
  documents: (room: string) => call('document_list', { room }),
  document: (id: string) => call('document_get', { id }),
  saveDocument: (id: string, title: string, body: string, version: number) =>
    call('document_update', { id, title, body, base: version }),
  projectRoom: (repo: string) => call('project_room', { repo }),
  githubMe: () => call('github_me', {}),
  teammates: () => call('teammates', {}),
  openDm: (who: string) => call('dm_open', { who }),
})

export const engineRoomsApi = (client: EngineClient): RoomsApi =>
  createRoomsApi({
    live: engineLive(client),
    call: (async (fn, args) => (await client.call('rooms.call', { fn, args })).result) as RoomCall,
    me: async () => ({ userId: (await client.call('rooms.me', {})).userId }),
    onChange: (listener) =>
      client.onEvent((event) => {
        if (event.type === 'rooms.changed') listener({ roomId: event.roomId, what: event.what })
      }),
  })
