/*
 * Keeps the open event streams, each with its user, and writes changes to them. Closing a response
 * stops its timer and removes its entry, so `send` and `openCount` see just the streams that are
 * still registered.
 */
import type { ServerResponse } from 'node:http'

const COMMENT_EVERY_MS = 20_000

interface Change {
  t: string
  op: string
  room_id: string | null
}

/** The open streams of server-sent events. */
export class Changes {
  private readonly streams = new Map<ServerResponse, string>()

  get openCount(): number {
    return this.streams.size
  }

  subscribe(userId: string, response: ServerResponse): void {
    response.writeHead(200, { 'content-type': 'text/event-stream' }).write('event: ready\ndata: {}\n\n')
    const comments = setInterval(() => response.write(': alive\n\n'), COMMENT_EVERY_MS).unref()
    this.streams.set(response, userId)
    response.on('close', () => {
      clearInterval(comments)
      this.streams.delete(response)
    })
  }

  /** Sends a change to these users, or to everyone without a list. */
  send(change: Change, userIds?: readonly string[]): void {
    for (const [response, userId] of this.streams) {
      // Without a list the left side is undefined and the change goes to everyone; an empty list
      // reaches nobody.
      if (userIds?.includes(userId) ?? true)
        response.write(`event: change\ndata: ${JSON.stringify(change)}\n\n`)
    }
  }

  drop(): void {
    // Destroying a response emits its close event, and the handler from `subscribe` does the
    // cleanup.
    for (const response of this.streams.keys()) response.destroy()
  }
}
