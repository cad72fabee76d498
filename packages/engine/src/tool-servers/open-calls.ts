import type { ServerResponse } from 'node:http'
import { type Fields, fields } from '@pelmoria/contract'
import { dropAnswer } from './late-answer'

interface OpenCall {
  client: string
  id: unknown
  response: ServerResponse
  gone: AbortController
}

/** The tool calls that agents still wait for, oldest first. */
export class OpenCalls {
  private readonly calls = new Set<OpenCall>()

  /** Ends the call that the agent gives up with this message, if it does. */
  hear(client: string, { method, params }: Fields): void {
    if (method === 'notifications/cancelled') this.giveUp(client, fields(params).requestId)
  }

  /** The signal comes when the agent hangs up or gives the call up. `client` is what tells it from other agents. */
  open(client: string, id: unknown, response: ServerResponse): AbortSignal {
    const call = { client, id, response, gone: new AbortController() }
    this.calls.add(call)
    response.once('close', () => {
      this.calls.delete(call)
      call.gone.abort()
    })
    return call.gone.signal
  }

  /**
   * An agent that has waited too long says so, but keeps the connection. Its helpers count their calls anew, so that two
   * may have the same id: the older one is the first to take too long.
   */
  private giveUp(client: string, id: unknown): void {
    const call = [...this.calls].find(
      (one) => one.client === client && one.id === id && !one.gone.signal.aborted,
    )
    if (!call) return
    dropAnswer(call.response)
    call.gone.abort()
  }
}
