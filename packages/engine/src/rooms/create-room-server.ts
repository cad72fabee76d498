import {
  type GithubLink,
  plainName,
  type RoomCall,
  type RoomChange,
  type RoomEngineFunctions,
  type RoomTable,
} from '@pelmoria/contract'
import { Listeners } from '../core'
import { isRefusal, rethrowReadable } from './refusals'
import type { RoomLive } from './room-live'
import type { RoomServer } from './room-server'

/** How many earlier messages of the room come with each AI request that this PC claims. */
const CONTEXT_MAX = 30

interface RoomServerOptions {
  rpc(fn: string, args: object): Promise<unknown>
  userId(): string | null
  pcId(): string | null
  /** Subscribes to the change feed; returns the unsubscribe function. */
  realtime?(listener: (table: RoomTable, roomId: string | null) => void): () => void
  live?: RoomLive
  linkGithub?(token: string): Promise<GithubLink>
}

type EngineCall = <F extends keyof RoomEngineFunctions>(
  fn: F,
  args: Parameters<RoomEngineFunctions[F]>[0],
) => Promise<ReturnType<RoomEngineFunctions[F]>>

/** Fields with names that people choose for themselves, their rooms and their PCs. */
const NAMES = new Set(['name', 'callerName', 'roomName', 'pcName', 'createdBy'])

/** Cleans the names in an answer, since they appear beside the application's own text, such as on approval cards. */
const withPlainNames = (value: unknown, key = ''): unknown => {
  if (typeof value === 'string') return NAMES.has(key) ? plainName(value) : value
  if (Array.isArray(value)) return value.map((item) => withPlainNames(item))
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, withPlainNames(item, key)]))
}

export const createRoomServer = ({
  rpc,
  userId,
  pcId,
  realtime,
  live,
  linkGithub,
}: RoomServerOptions): RoomServer => {
  const callCleaned = async (fn: string, args: object) => withPlainNames(await rpc(fn, args))
  const call = callCleaned as RoomCall
  const ask = callCleaned as EngineCall
  const changes = new Listeners<[RoomChange]>()
  let stopFeed: (() => void) | undefined

  const stop = () => {
    stopFeed?.()
    stopFeed = undefined
  }

  return {
    me() {
      const user = userId()
      return user === null ? null : { userId: user, pcId: pcId() }
    },
    async claim() {
      const pc = pcId()
      if (pc === null) throw new Error('pc_not_registered')
      return (await ask('ai_claim', { pc, context_max: CONTEXT_MAX })) ?? []
    },
    async answer(request, body, meta) {
      const posted = await ask('ai_answer', { request, body, meta })
      return typeof posted?.id === 'string' ? { id: posted.id } : undefined
    },
    fail: async (request, reason) => void (await ask('ai_fail', { request, reason })),
    openApproval: async (request, summary, localId) =>
      (await ask('room_approval_open', { request, summary, local_id: localId })).id,
    closeApproval: async (id) => void (await ask('room_approval_close', { id })),
    decideApproval: (id, decision) => call('room_approval_decide', { id, decision }),
    approvalStatus: (ids) => ask('room_approval_status', { ids }),
    shareDocument: ({ roomId: room, title, body, speakers, kind }) =>
      ask('document_share', { room, title, body, speakers, source_pc: pcId(), kind }).catch(
        async (error: unknown) => {
          // The document may be stored although the answer was lost. A second attempt would share it twice.
          const documents = isRefusal(error) ? [] : await call('document_list', { room }).catch(() => [])
          return documents.find((one) => one.title === title && one.body === body) ?? rethrowReadable(error)
        },
      ),
    linkGithub: linkGithub ?? (() => Promise.reject(new Error('github_link_unavailable'))),
    call,
    live,
    onChange: changes.add,
    refresh() {
      if (userId() === null || !realtime) return stop()
      if (stopFeed) return
      stopFeed = realtime((table, roomId) => changes.emit({ table, roomId }))
      changes.emit({ table: 'ai_requests', roomId: null }) // Requests may have arrived while nothing was subscribed.
    },
    stop,
  }
}
