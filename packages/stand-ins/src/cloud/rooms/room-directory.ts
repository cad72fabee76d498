/*
 * Combines room rows from a map in memory with the members and messages kept in the document
 * store. The methods that list or write by room id check no membership themselves, so a caller
 * that needs this check must go through `roomOf` first. Membership changes pass from `setMember`
 * to `signal`, which commits to the store and then notifies clients, while `post` only commits.
 */
import { randomUUID } from 'node:crypto'
import type {
  Room,
  RoomMember,
  RoomMessageKind,
  RoomMessageView,
  RoomPerson,
  RoomTable,
} from '@pelmoria/contract'
import type { User } from '../accounts'
import type { Fields } from '../http'
import { type CloudState, databaseError } from '../state'
import { type Document, idOf, membersOf, Time } from './documents'
import type { RoomRow } from './room-data'

const PC_ON_MS = 3 * 60_000
/**
 * In microseconds, to match `Time.micros`, to which `post` adds it.
 */
const MESSAGE_LIFE_MICROS = 365 * 24 * 3600 * 1e6

const SIGNAL_TABLE = {
  members: 'room_members',
  documents: 'documents',
  approvals: 'room_approvals',
  ai: 'ai_requests',
} satisfies Record<string, RoomTable>

interface NewMessage {
  kind: RoomMessageKind
  body: string
  author?: string
  meta?: Fields
  replyTo?: string
}

/** Shared code of the room functions: membership, and writes that notify clients. */
export class RoomDirectory {
  constructor(private readonly state: CloudState) {}

  private get documents() {
    return this.state.rooms.documents
  }

  /**
   * Never throws: an unknown user gets an empty email. Without a configured name, the part of the
   * email before the "@" is used.
   */
  person(userId: string): RoomPerson {
    const email = this.state.accounts.all().find((user) => user.userId === userId)?.email ?? ''
    return { userId, name: this.state.settings.names[email] ?? email.replace(/@.*/, '') }
  }

  /** The person's main PC, which answers their calls to the AI. */
  mainPc(userId: string) {
    return this.state.pcs.find((pc) => pc.user_id === userId && pc.is_default)
  }

  member(userId: string): Omit<RoomMember, 'auto'> {
    const pc = this.mainPc(userId)
    // A PC without `last_seen_at` parses to NaN. Every comparison with NaN is false, so that PC
    // counts as off.
    return {
      ...this.person(userId),
      github: this.state.rooms.github.get(userId)?.login,
      pc: pc && { on: Date.now() - Date.parse(pc.last_seen_at ?? '') < PC_ON_MS },
    }
  }

  /**
   * Only the organisation is lower-cased here, so `repo` must already be in lower case. The slash
   * keeps "acme" from matching "acme-labs/app".
   */
  inOrganisation(userId: string, repo: string): boolean {
    const orgs = this.state.rooms.github.get(userId)?.orgs ?? []
    return orgs.some((org) => repo.startsWith(`${org.toLowerCase()}/`))
  }

  /**
   * Former members stay in the map with the value false, and are skipped here.
   */
  memberIds(roomId: string): string[] {
    return Object.entries(membersOf(this.documents, roomId)).flatMap(([id, isMember]) => (isMember ? id : []))
  }

  roomsOf(userId: string): RoomRow[] {
    return [...this.state.rooms.rows.values()].filter(({ id }) => this.memberIds(id).includes(userId))
  }

  /** Returns the room; throws unless the person is a member. */
  roomOf(roomId: unknown, { userId }: User): RoomRow {
    const row = this.roomsOf(userId).find(({ id }) => id === roomId)
    // An unknown room and a room of other people give the same error.
    if (!row) throw databaseError('not_member', '42501')
    return row
  }

  /**
   * Creates only the row. Until `setMember` adds someone, `roomOf` throws for everybody.
   */
  create(fields: Omit<RoomRow, 'id'>): RoomRow {
    const row = { id: randomUUID(), ...fields }
    this.state.rooms.rows.set(row.id, row)
    return row
  }

  /**
   * Leaving stores false instead of deleting the entry, so that `signal` still reaches the person
   * and the access rules still let them read the room's document. Setting the value that is
   * already stored writes and sends nothing.
   */
  setMember(roomId: string, userId: string, isMember: boolean): void {
    const members = membersOf(this.documents, roomId)
    if (members[userId] !== isMember)
      this.signal(roomId, 'members', { members: { ...members, [userId]: isMember } })
  }

  view({ id, name, repo, pair }: RoomRow, { userId }: User): Room {
    const other = pair?.find((one) => one !== userId)
    const last = this.documents.get(`rooms/${id}`)?.data.lastMessageAt as Time | undefined
    const dm = other ? this.person(other) : undefined
    return { id, name, repo, dm, members: this.memberIds(id).length, lastMessageAt: last?.iso ?? null }
  }

  /** Increments a counter in the room's document, and sends the change to all current and former members. */
  signal(roomId: string, name: keyof typeof SIGNAL_TABLE, data: Fields = {}): void {
    const path = `rooms/${roomId}`
    const sig = (this.documents.get(path)?.data.sig ?? {}) as Record<string, number>
    // The data and the counter go into one commit, so no listener sees a new member list with the
    // old counter. The other counters are copied along: `{ members: 2, ai: 1 }` becomes `{
    // members: 3, ai: 1 }`.
    this.documents.commit([
      { path, merge: true, data: { ...data, sig: { ...sig, [name]: (sig[name] ?? 0) + 1 } } },
    ])
    const change = { t: SIGNAL_TABLE[name], op: 'UPDATE', room_id: roomId }
    // The recipients are read after the commit, so a person whom this very change added or removed
    // is told too.
    this.state.changes.send(change, Object.keys(membersOf(this.documents, roomId)))
  }

  post(roomId: string, message: NewMessage): string {
    const id = randomUUID()
    const time = this.documents.tick()
    const blank = { v: 1, author: null, meta: null, replyTo: null, seq: null }
    const data = {
      ...blank,
      ...message,
      createdAt: time,
      expireAt: new Time(time.micros + MESSAGE_LIFE_MICROS),
    }
    // The message and the room's `lastMessageAt` share one commit and one time, so the room list
    // cannot disagree with the newest message.
    const writes = [
      { path: `rooms/${roomId}/messages/${id}`, data },
      { path: `rooms/${roomId}`, merge: true, data: { lastMessageAt: time } },
    ]
    this.documents.commit(writes, time)
    return id
  }

  /** The last `max` messages before the message `before`, oldest first. */
  messages(roomId: string, max: number, before?: unknown): RoomMessageView[] {
    const all = this.documents.list(`rooms/${roomId}/messages`)
    // With `before` at index 5 and `max` 3, the slice covers indexes 2 to 4. An unknown `before`
    // gives -1, which the limits below turn into an empty list.
    const end = before ? all.findIndex(({ path }) => idOf(path) === before) : all.length
    return all
      .slice(Math.max(0, end - max), Math.max(0, end))
      .map((document) => this.messageView(roomId, document))
  }

  private messageView(roomId: string, { path, data, created }: Document): RoomMessageView {
    const { kind, body, author, replyTo, images, files } = data as unknown as NewMessage &
      Pick<RoomMessageView, 'images' | 'files'>
    // Clients also write messages straight to the store, so `meta` can be missing.
    const meta = (data.meta ?? {}) as Fields
    return {
      id: idOf(path),
      roomId,
      kind,
      author: author ? this.person(author) : null,
      body,
      createdAt: created.iso,
      meta,
      replyTo: replyTo ?? undefined,
      images,
      files,
      approval: this.state.rooms.approvals.get(String(meta.approvalId)) ?? null,
      document: kind === 'document' ? { id: String(meta.documentId), title: body } : null,
    }
  }
}
