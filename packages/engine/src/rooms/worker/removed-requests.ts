import type { OpenRequest, RequestRows } from './request-rows'
import { asksFor } from './room-prompt'
import type { WorkerContext } from './worker-context'

/** How many of a room's newest messages are searched for the one that called the AI. */
const PAGE = 100

/** Ends the requests whose message was deleted, and those of rooms that the person is no longer in. */
export class RemovedRequests {
  constructor(
    private readonly context: WorkerContext,
    private readonly rows: RequestRows,
    private readonly stopWork: (request: OpenRequest) => void,
  ) {}

  /** Call this before anything is posted. Rejects when the server cannot be asked. */
  async end(): Promise<void> {
    const open = this.rows.open()
    if (open.length === 0) return
    const { server, wait, log } = this.context
    const rooms = (await wait(server.call('room_list', {}))) ?? []
    for (const request of open) {
      const isMember = rooms.some(({ id }) => id === request.roomId)
      if (isMember && !(await this.isDeleted(request, open))) continue
      this.rows.withdraw(request.id)
      log('room.withdrawn', { requestId: request.id, why: isMember ? 'deleted' : 'left' })
      this.stopWork(request)
    }
  }

  private async isDeleted(request: OpenRequest, open: OpenRequest[]): Promise<boolean> {
    const { server, wait } = this.context
    const page = await wait(server.call('room_messages', { room: request.roomId, before: null, max: PAGE }))
    const { message } = request
    if (message) {
      // A message that is older than the whole page may still be there.
      const reachesBack = page.length < PAGE || page.some((one) => isUpTo(one, message))
      return reachesBack && page.every(({ id }) => id !== message.id)
    }

    // The server does not tell which message a request comes from. One that was never found does not count as deleted.
    const caller = page.findLast(
      ({ id, author, body }) =>
        author?.userId === server.me()?.userId &&
        asksFor(request.prompt, body) &&
        open.every((other) => other.message?.id !== id),
    )
    if (caller) {
      request.message = { id: caller.id, createdAt: caller.createdAt }
      this.rows.setMessage(request.id, request.message)
    }
    return false
  }
}

const isUpTo = (one: { createdAt: string }, other: { createdAt: string }): boolean =>
  Date.parse(one.createdAt) <= Date.parse(other.createdAt)
