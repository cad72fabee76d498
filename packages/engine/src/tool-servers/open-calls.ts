import type { ServerResponse } from 'node:http'
import { type Fields, fields } from '@pelmoria/contract'
import { endWithoutResult } from './late-answer'

interface OpenCall {
  client: string
  id: unknown
  response: ServerResponse
  gone: AbortController
}

/** The tool calls for which agents still wait, oldest first. */
export class OpenCalls {
  private readonly calls = new Set<OpenCall>()

  /** Cancels a call if this message asks for it. */
  handleMessage(client: string, { method, params }: Fields): void {
    if (method === 'notifications/cancelled') this.cancel(client, fields(params).requestId)
  }

  /**
   * Adds a call. The returned signal aborts when the agent disconnects or cancels the call. `client` identifies the
   * agent and the tool server.
   */
  add(client: string, id: unknown, response: ServerResponse): AbortSignal {
    const call = { client, id, response, gone: new AbortController() }
    this.calls.add(call)
    response.once('close', () => {
      this.calls.delete(call)
      call.gone.abort()
    })
    return call.gone.signal
  }

  /**
   * Gives up a call that the agent has cancelled. Its sub-agents number their calls separately, so two calls may have
   * the same id. Then the older one is meant, since it reaches the time limit first.
   */
  private cancel(client: string, id: unknown): void {
    const call = [...this.calls].find(
      (one) => one.client === client && one.id === id && !one.gone.signal.aborted,
    )
    if (!call) return
    endWithoutResult(call.response)
    call.gone.abort()
  }
}
