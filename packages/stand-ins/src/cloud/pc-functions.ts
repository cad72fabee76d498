/*
 * Registers an account's PCs and changes their settings, working directly on the rows in the
 * shared state. Registration and heartbeats both go through `recordSeen`, which keeps the
 * last-seen time fresh for other readers of the rows. The calls that take a PC pass the id and the
 * user to `pcOf` before they touch the row.
 */
import { randomUUID } from 'node:crypto'
import { type CloudState, databaseError, type Functions, type PcRow, pcOf } from './state'

/**
 * With the `u` flag a complete pair counts as one character and does not match, so an emoji passes
 * but its first half alone is refused.
 */
const LONE_SURROGATE = /\p{Surrogate}/u

/** Refuses half a surrogate pair, as a real database does. */
const validName = (value: unknown): string => {
  if (typeof value !== 'string' || !value || LONE_SURROGATE.test(value))
    throw databaseError('invalid_name', '22023')
  return value
}

/** Updates the time at which the PC was last seen, and returns its settings. */
const recordSeen = (row: PcRow) => {
  row.last_seen_at = new Date().toISOString()
  return { remoteEnabled: row.remote_enabled, isDefault: row.is_default, name: row.name }
}

export const pcFunctions = (state: CloudState): Functions => {
  const ownedBy = (userId: string) => state.pcs.filter((row) => row.user_id === userId)

  return {
    pc_register: ({ relay_host_id, host_public_key, name }, { userId }) => {
      const rows = ownedBy(userId)
      // The relay host id identifies a PC within its account. Registering it again returns the
      // existing row and ignores the name and key that were sent.
      let row = rows.find((pc) => pc.relay_host_id === relay_host_id)
      if (!row) {
        // The account's first PC becomes the default. A refused name throws before the row is
        // added.
        row = {
          id: randomUUID(),
          user_id: userId,
          name: validName(name),
          is_default: rows.length === 0,
          remote_enabled: false,
          last_seen_at: null,
          relay_host_id: String(relay_host_id),
          host_public_key: String(host_public_key),
          created_at: new Date().toISOString(),
        }
        state.pcs.push(row)
      }
      return { id: row.id, ...recordSeen(row) }
    },
    pc_heartbeat: ({ pc }, user) => recordSeen(pcOf(state, pc, user)),
    pc_set_remote: ({ pc, enabled }, user) => {
      const row = pcOf(state, pc, user)
      // Only a literal true enables remote access; the text "true" disables it.
      row.remote_enabled = enabled === true
      return { remoteEnabled: row.remote_enabled }
    },
    pc_rename: ({ pc, name }, user) => {
      const row = pcOf(state, pc, user)
      row.name = validName(name)
      return { name: row.name }
    },
    pc_set_default: ({ pc }, user) => {
      const main = pcOf(state, pc, user)
      // One pass sets the chosen PC and clears the others, so the account never ends up with two
      // defaults.
      for (const row of ownedBy(user.userId)) row.is_default = row === main
    },
    pc_projects: ({ pc, projects }, user) => {
      const isMain = pcOf(state, pc, user).is_default
      // The default PC gets its own list back, and any other PC gets an empty one.
      return { isMain, mainProjects: isMain ? projects : [] }
    },
  }
}
