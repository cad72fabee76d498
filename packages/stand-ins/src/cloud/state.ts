import { Accounts, type User } from './accounts'
import { Changes } from './changes'
import { createCredits } from './credits'
import { type Fields, Refusal, Traffic } from './http'
import { createPcJobs } from './pc-jobs'
import { createRoomData } from './rooms/room-data'
import type { CloudSettings } from './settings'
import { Tokens } from './tokens'

/** A row of the table "pcs". */
export interface PcRow {
  id: string
  user_id: string
  name: string
  is_default: boolean
  remote_enabled: boolean
  last_seen_at: string | null
  relay_host_id: string
  host_public_key: string
  created_at: string
}

/** The claims in a relay token. */
export interface RelayGrant {
  userId: string
  relayHostId: string
  hostPublicKeyB64: string
}

/** The state that the routes, database functions and servers of one cloud share. */
export const createState = (settings: CloudSettings) => ({
  settings,
  traffic: new Traffic(settings),
  accounts: new Accounts(settings),
  changes: new Changes(),
  pcs: [] as PcRow[],
  pcJobs: createPcJobs(),
  credits: createCredits(),
  rooms: createRoomData(settings),
  relayTokens: new Tokens<RelayGrant>(),
})

export type CloudState = ReturnType<typeof createState>

/** Database functions by name. A result of undefined becomes status 204. */
export type Functions = Record<string, (args: Fields, caller: User) => unknown>

/** The error that a failing database function returns. */
export const databaseError = (message: string, code = 'P0001'): Refusal => new Refusal(400, { code, message })

/** The caller's own PC with this id. */
export const pcOf = ({ pcs }: CloudState, id: unknown, { userId }: User): PcRow => {
  const row = pcs.find((pc) => pc.id === id && pc.user_id === userId)
  if (!row) throw databaseError('unknown_pc', 'P0002')
  return row
}
