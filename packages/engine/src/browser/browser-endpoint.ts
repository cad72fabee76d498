import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { BROWSER_SERVER, type Fields, isRecord, text } from '@pelmoria/contract'
import type { PermissionCheck } from '../approvals'
import {
  type Access,
  GatewayAccess,
  OpenCalls,
  parseMessage,
  Refusal,
  refuse,
  serveMessage,
  type ToolServer,
  toolText,
} from '../tool-servers'

const MAX_BODY = 1_000_000

/** Checks a call's permission. The signal aborts when the program no longer waits for the call. */
type Gate = (
  sessionKey: string,
  tool: string,
  input: unknown,
  signal: AbortSignal,
) => ReturnType<PermissionCheck['decideFor']>

/** Lends a conversation's browser tools to the programs that its agent starts. The token names the conversation. */
export interface BrowserEndpoint {
  url: string
  tokenFor(sessionKey: string): string
  /** Replaces the conversation's token. The old one is refused from now on. */
  rotate(sessionKey: string): void
  setGate(gate: Gate): void
  close(): Promise<void>
}

export const startBrowserEndpoint = async (
  serverFor: (sessionKey: string) => Promise<ToolServer>,
): Promise<BrowserEndpoint> => {
  const tokens = new GatewayAccess()
  const calls = new OpenCalls()
  let gate: Gate = async () => ({ allow: false, message: 'not ready' })

  const authenticate = ({ headers, method, url = '' }: IncomingMessage): Access => {
    if (headers.host !== host || url.split('?')[0] !== '/mcp') throw new Refusal(404, { error: 'not found' })
    if (method !== 'POST') throw new Refusal(405, { error: 'POST only' })
    const access = tokens.find(/^Bearer (.*)$/s.exec(headers.authorization ?? '')?.[1] ?? '')
    if (!access) throw unknownToken()
    return access
  }

  /** Asks the permission check, and returns the call with the input that was allowed. */
  const askGate = async ({ sessionKey }: Access, call: Fields, gone: AbortSignal): Promise<Fields> => {
    const params = isRecord(call.params) ? call.params : {}
    const decision = await gate(
      sessionKey,
      `mcp__${BROWSER_SERVER}__${text(params.name) ?? ''}`,
      params.arguments ?? {},
      gone,
    )
    if (!decision.allow) {
      throw new Refusal(200, {
        jsonrpc: '2.0',
        id: call.id ?? null,
        result: toolText(decision.message, true),
      })
    }
    return 'input' in decision ? { ...call, params: { ...params, arguments: decision.input } } : call
  }

  const answerRequest = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const access = authenticate(request)
    const message = await readMessage(request)
    calls.handleMessage(access.token, message)
    const allowed =
      message.method === 'tools/call'
        ? await askGate(access, message, calls.add(access.token, message.id, response))
        : message
    // The decision may have taken hours, so the token is checked again.
    if (!tokens.isValid(access)) throw unknownToken()
    if (response.destroyed || response.writableEnded) return
    await serveMessage(await serverFor(access.sessionKey), request, response, allowed)
  }

  const server = createServer((request, response) => {
    answerRequest(request, response).catch((error: unknown) => refuse(request, response, error))
  })
  await once(server.listen(0, '127.0.0.1').unref(), 'listening') // the server must not keep the process alive
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`

  return {
    url: `http://${host}/mcp`,
    tokenFor: (sessionKey) => tokens.of(sessionKey).token,
    rotate: (sessionKey) => tokens.revoke(sessionKey),
    setGate(next) {
      gate = next
    },
    async close() {
      server.close().closeAllConnections()
      await once(server, 'close')
    },
  }
}

const unknownToken = () => new Refusal(401, { error: 'unknown token' })

const readMessage = async (request: IncomingMessage): Promise<Fields> => {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request) {
    size += chunk.length
    if (size > MAX_BODY) {
      request.socket.destroy()
      throw new Error('the request is too large')
    }
    chunks.push(chunk)
  }
  return parseMessage(Buffer.concat(chunks).toString())
}
