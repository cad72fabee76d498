/*
 * Implements the room functions that post a text, turn a mention of the AI into a request for the
 * sender's PC, and track approval cards. A request stays open from the sending until an answer or
 * a failure closes it; the PC fetches open ones by claiming. A card belongs to a request's caller
 * and leaves "pending" once, by a decision or a close. Requests and cards live in the shared room
 * state, while posts and change signals go through the directory.
 */
import { randomUUID } from 'node:crypto'
import { mentionsAi, ROOM_BODY_MAX, type RoomAiRequest, type RoomMessageView } from '@pelmoria/contract'
import type { User } from '../accounts'
import { type CloudState, databaseError, pcOf } from '../state'
import type { RequestRow } from './room-data'
import type { RoomDirectory } from './room-directory'
import type { RoomHandlers } from './room-handlers'

/** Messages that the cloud itself writes to a room. */
export const ROOM_LINES = {
  noPc: (name: string) => `${name} 님의 PC가 없어서 AI가 답할 수 없어요`,
  failed: 'AI가 답하지 못했어요',
  interrupted: 'AI가 답을 멈췄어요',
}

const DECIDED = { approve: 'approved', edit: 'edited', decline: 'declined' } as const

/** Functions for sending texts, for calls to the AI, and for its approval cards. */
export const aiFunctions = (state: CloudState, directory: RoomDirectory) => {
  const { requests, approvals, shared, rows } = state.rooms

  // A request of another user gives the same error as an unknown id. Callers that finish a request
  // clear its open flag, so a second answer or failure stops here with "request_not_open".
  const openRequest = (id: string, { userId }: User): RequestRow => {
    const request = requests.get(id)
    if (request?.callerUserId !== userId) throw databaseError('unknown_request', 'P0002')
    if (!request.open) throw databaseError('request_not_open')
    return request
  }
  const cardOf = (id: string, { userId }: User) => {
    const card = approvals.get(id)
    if (card?.callerUserId !== userId) throw databaseError('unknown_approval', 'P0002')
    return card
  }
  const callerOf = ({ callerUserId, pcId }: RequestRow) => ({
    callerUserId,
    callerName: directory.person(callerUserId).name,
    pcName: state.pcs.find(({ id }) => id === pcId)?.name ?? 'PC',
  })
  // Files take precedence over a shared document's text, and empty parts are dropped. A body "hi"
  // with files a.png and b.png becomes "hi [파일 2개: a.png, b.png]".
  const contextItem = ({ kind, author, body, files, document }: RoomMessageView) => {
    const listed = files && `[파일 ${files.length}개: ${files.map(({ name }) => name).join(', ')}]`
    const more = listed ?? shared.get(document?.id ?? '')?.body
    return { name: author?.name ?? 'AI', kind, body: [body, more].filter(Boolean).join(' ') }
  }
  const toAiRequest = (request: RequestRow, max: number): RoomAiRequest => {
    const { id, roomId, text, messageId } = request
    // Filtering comes before the cut, so system lines and approval cards do not use up the limit.
    // With a limit of 2 and the kinds text, ai, system, approval, the text and the AI message are
    // both kept.
    const context = directory
      .messages(roomId, Infinity, messageId)
      .filter(({ kind }) => kind !== 'system' && kind !== 'approval')
      .slice(-max)
      .map(contextItem)
    const room = rows.get(roomId)
    const { callerName } = callerOf(request)
    return { id, roomId, roomName: room?.name ?? '', repo: room?.repo, context, callerName, text }
  }

  return {
    room_send: ({ room, body }, user) => {
      const roomId = directory.roomOf(room, user).id
      // The length counts UTF-16 units, and a body of exactly the maximum length is accepted.
      if (typeof body !== 'string' || !body || body.length > ROOM_BODY_MAX)
        throw databaseError('invalid_body', '22023')
      const { userId, name } = directory.person(user.userId)
      // The text is posted before anything else, so the notice about a missing PC comes after it
      // and the request can store its message id. The text stays posted even if no PC can answer.
      const messageId = directory.post(roomId, { kind: 'text', body, author: userId })
      const pc = directory.mainPc(userId)
      if (mentionsAi(body) && !pc) directory.post(roomId, { kind: 'system', body: ROOM_LINES.noPc(name) })
      if (mentionsAi(body) && pc) {
        const id = randomUUID()
        // The request is stored before the signal, so a client that claims as soon as it is
        // signalled finds it.
        requests.set(id, { id, roomId, text: body, callerUserId: userId, pcId: pc.id, messageId, open: true })
        directory.signal(roomId, 'ai')
      }
      return { id: messageId }
    },
    // Claiming changes nothing: a request is returned by each claim until it is answered or has
    // failed. Only requests assigned to this PC are included.
    ai_claim: ({ pc, context_max }, user) => {
      const { id } = pcOf(state, pc, user)
      return [...requests.values()]
        .filter(({ open, pcId }) => open && pcId === id)
        .map((one) => toAiRequest(one, context_max))
    },
    ai_answer: (args, user) => {
      const request = openRequest(args.request, user)
      request.open = false
      // The request id and caller fields come last, so they win over fields of the same name sent
      // by the client.
      const meta = { ...args.meta, requestId: request.id, ...callerOf(request) }
      return {
        id: directory.post(request.roomId, { kind: 'ai', body: args.body, meta, replyTo: request.messageId }),
      }
    },
    ai_fail: (args, user) => {
      const request = openRequest(args.request, user)
      request.open = false
      const body = args.reason === 'interrupted' ? ROOM_LINES.interrupted : ROOM_LINES.failed
      directory.post(request.roomId, {
        kind: 'system',
        body,
        meta: { requestId: request.id },
        replyTo: request.messageId,
      })
    },
    room_approval_open: ({ request: requestId, summary, local_id: localId }, user) => {
      const request = openRequest(requestId, user)
      const { roomId } = request
      // Opening is repeatable: the same local id in the same room returns the existing card,
      // whatever its status, without a second message or signal.
      const known = [...approvals.values()].find((card) => card.roomId === roomId && card.localId === localId)
      if (known) return { id: known.id }
      const id = randomUUID()
      approvals.set(id, { id, roomId, localId, status: 'pending', summary, ...callerOf(request) })
      directory.post(roomId, { kind: 'approval', body: summary, meta: { approvalId: id } })
      directory.signal(roomId, 'approvals')
      return { id }
    },
    room_approval_decide: ({ id, decision }, user) => {
      const card = cardOf(id, user)
      if (!Object.hasOwn(DECIDED, decision)) throw databaseError('invalid_decision', '22023')
      // The first decision stands. If a card is approved and then declined, the second call
      // returns status "approved" with ok false and sends no signal.
      if (card.status !== 'pending') return { ...card, ok: false }
      card.status = DECIDED[decision]
      directory.signal(card.roomId, 'approvals')
      return { ...card, ok: true }
    },
    room_approval_close: ({ id }, user) => {
      const card = cardOf(id, user)
      // Closing a card that is already decided or closed does nothing and raises no error.
      if (card.status !== 'pending') return
      card.status = 'interrupted'
      directory.signal(card.roomId, 'approvals')
    },
    // Unknown ids and cards of other users are left out of the result. Its order is that of the
    // stored cards, not of the ids.
    room_approval_status: ({ ids }, { userId }) =>
      [...approvals.values()]
        .filter(({ id, callerUserId }) => callerUserId === userId && ids.includes(id))
        .map(({ id, status }) => ({ id, status })),
  } satisfies Partial<RoomHandlers>
}
