/*
 * Implements the room functions that clients call by name, each with its arguments and the calling
 * user. Functions on an existing room first get it through `roomOf`, which throws for outsiders,
 * and then change rows or members through the shared `RoomDirectory`. Joining by invite, opening a
 * project room and opening a one-to-one room have their own checks, since the caller need not be a
 * member yet. Shared documents are held in a map, and their changes are announced with the
 * `documents` signal.
 */
import { randomUUID } from 'node:crypto'
import type { User } from '../accounts'
import { type CloudState, databaseError, type Functions } from '../state'
import { newToken } from '../tokens'
import { aiFunctions } from './ai-functions'
import { RoomDirectory } from './room-directory'
import type { RoomHandlers } from './room-handlers'

export const roomFunctions = (state: CloudState): Functions => {
  const directory = new RoomDirectory(state)
  // The declared type makes the compiler report a room function that none of the three groups
  // implements.
  const handlers: RoomHandlers = {
    ...membershipFunctions(state, directory),
    ...documentFunctions(state, directory),
    ...aiFunctions(state, directory),
  }
  return handlers as unknown as Functions
}

/**
 * Names are stored trimmed, and a name of spaces alone is refused.
 */
const roomName = (name: unknown): string => {
  if (typeof name !== 'string' || !name.trim()) throw databaseError('invalid_name', '22023')
  return name.trim()
}

const membershipFunctions = ({ rooms, accounts }: CloudState, directory: RoomDirectory) => {
  const rows = () => [...rooms.rows.values()]
  // The order of the two ids does not matter, so both people find the same room.
  const pairRoom = (a: string, b: string) => rows().find(({ pair }) => pair?.includes(a) && pair.includes(b))
  // People who are now in a room with the user, or whose linked account shares an organisation
  // with theirs. The set removes those found both ways, and the user is left out, so nobody can
  // open a one-to-one room with themselves.
  const colleagues = (userId: string): string[] => {
    const orgs = rooms.github.get(userId)?.orgs ?? []
    const sameRoom = directory.roomsOf(userId).flatMap(({ id }) => directory.memberIds(id))
    const sameOrg = [...rooms.github].flatMap(([id, link]) =>
      link.orgs.some((org) => orgs.includes(org)) ? id : [],
    )
    return [...new Set([...sameRoom, ...sameOrg])].filter((id) => id !== userId)
  }

  return {
    // Newest message first. ISO times sort correctly as text, and rooms without messages count as
    // an empty text, which puts them last.
    room_list: (_, user) =>
      directory
        .roomsOf(user.userId)
        .map((row) => directory.view(row, user))
        .sort((a, b) => (b.lastMessageAt ?? '').localeCompare(a.lastMessageAt ?? '')),
    room_create: ({ name }, user) => {
      const row = directory.create({ name: roomName(name) })
      directory.setMember(row.id, user.userId, true)
      return directory.view(row, user)
    },
    room_rename: ({ room, name }, user) => {
      // `roomOf` returns the stored row itself, not a copy, so this assignment is the whole
      // rename.
      directory.roomOf(room, user).name = roomName(name)
      directory.signal(room, 'members')
    },
    room_members: ({ room }, user) => {
      const { repo } = directory.roomOf(room, user)
      return directory.memberIds(room).map((id) => ({
        ...directory.member(id),
        auto: repo !== undefined && directory.inOrganisation(id, repo),
      }))
    },
    room_invite: ({ room, renew }, user) => {
      const row = directory.roomOf(room, user)
      // The same token is handed out until someone renews it. After that the old one matches no
      // room.
      if (renew || !row.invite) row.invite = newToken()
      return { token: row.invite }
    },
    room_join: ({ token }, user) => {
      // The first test skips rooms that have no invite yet. Without it, a request without a token
      // would match them, as undefined equals undefined.
      const row = rows().find(({ invite }) => invite && invite === token)
      if (!row) throw databaseError('invite_invalid')
      if (row.repo && !directory.inOrganisation(user.userId, row.repo)) throw databaseError('not_in_org')
      directory.setMember(row.id, user.userId, true)
      return directory.view(row, user)
    },
    room_leave: ({ room }, user) => directory.setMember(directory.roomOf(room, user).id, user.userId, false),
    room_remove_member: ({ room, who }, user) =>
      directory.setMember(directory.roomOf(room, user).id, who, false),
    room_messages: ({ room, before, max }, user) =>
      directory.messages(directory.roomOf(room, user).id, max, before),
    project_room: (args, user) => {
      // Rooms are found by the lower-case name, so "Acme/App" and "acme/app" open the same room,
      // which is named "app".
      const repo = args.repo.toLowerCase()
      if (!directory.inOrganisation(user.userId, repo)) throw databaseError('not_in_org')
      const row =
        rows().find((one) => one.repo === repo) ?? directory.create({ name: repo.replace(/.*\//, ''), repo })
      // Runs at every call, so it also adds people who linked their account after the room was
      // created, and adds back those who left.
      for (const { userId } of accounts.all()) {
        if (directory.inOrganisation(userId, repo)) directory.setMember(row.id, userId, true)
      }
      return directory.view(row, user)
    },
    dm_open: ({ who }, user) => {
      if (!colleagues(user.userId).includes(who)) throw databaseError('not_teammate')
      const pair = [user.userId, who]
      const row = pairRoom(user.userId, who) ?? directory.create({ name: '1:1', pair })
      // Also brings back a person who had left the existing room. For current members `setMember`
      // does nothing.
      for (const userId of pair) directory.setMember(row.id, userId, true)
      return directory.view(row, user)
    },
    teammates: (_, { userId }) =>
      colleagues(userId).map((id) => ({ ...directory.member(id), dmRoomId: pairRoom(userId, id)?.id })),
    github_me: (_, { userId }) => rooms.github.get(userId) ?? null,
  } satisfies Partial<RoomHandlers>
}

const documentFunctions = ({ rooms: { shared, documents } }: CloudState, directory: RoomDirectory) => {
  // Access follows from the document's room, so a person who leaves the room loses its documents
  // too.
  const documentOf = (id: string, user: User) => {
    const document = shared.get(id)
    if (!document) throw databaseError('unknown_document', 'P0002')
    directory.roomOf(document.roomId, user)
    return document
  }

  return {
    document_share: ({ room, title, body, speakers }, user) => {
      const roomId = directory.roomOf(room, user).id
      const id = randomUUID()
      const createdBy = directory.person(user.userId).name
      shared.set(id, {
        id,
        roomId,
        title,
        body,
        speakers,
        createdBy,
        version: 1,
        updatedAt: documents.tick().iso,
      })
      directory.post(roomId, { kind: 'document', body: title, author: user.userId, meta: { documentId: id } })
      directory.signal(roomId, 'documents')
      return { id }
    },
    document_list: ({ room }, user) => {
      directory.roomOf(room, user)
      // A map keeps the order of insertion, and replacing a value keeps its place. The result is
      // therefore ordered by when documents were shared, newest first, not by their last update.
      return [...shared.values()].filter(({ roomId }) => roomId === room).reverse()
    },
    document_get: ({ id }, user) => documentOf(id, user),
    document_update: ({ id, title, body, base }, user) => {
      const document = documentOf(id, user)
      // `base` is the version that the editor started from. If two people edit version 3, the
      // first save makes version 4, and the second fails instead of overwriting it.
      if (base !== document.version) throw databaseError('document_conflict')
      const saved = { ...document, title, body, version: base + 1, updatedAt: documents.tick().iso }
      shared.set(id, saved)
      directory.signal(saved.roomId, 'documents')
      return saved
    },
  } satisfies Partial<RoomHandlers>
}
