import type { ServerResponse } from 'node:http'
import { dropAnswer } from './late-answer'

interface OpenCall {
  response: ServerResponse
  gone: AbortController
}

/** The tool calls that agents still wait for. */
export class OpenCalls {
  private readonly calls = new Map<string, OpenCall>()

  /** The signal comes when the agent hangs up or gives the call up. `server` is its name for that one agent. */
  open(server: string, id: unknown, response: ServerResponse): AbortSignal {
    const key = keyOf(server, id)
    const call = { response, gone: new AbortController() }
    this.calls.set(key, call)
    response.once('close', () => {
      if (this.calls.get(key) === call) this.calls.delete(key) // a later call may have the same id
      call.gone.abort()
    })
    return call.gone.signal
  }

  /** An agent that has waited too long says so, but keeps the connection. */
  giveUp(server: string, id: unknown): void {
    const call = this.calls.get(keyOf(server, id))
    if (!call) return
    dropAnswer(call.response)
    call.gone.abort()
  }
}

const keyOf = (server: string, id: unknown): string => JSON.stringify([server, id])
