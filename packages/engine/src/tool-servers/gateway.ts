import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type Fields, isRecord, text } from '@pelmoria/contract'
import type { GatewayGrant, ToolDecision } from '../agents'
import { type Access, GatewayAccess } from './gateway-access'
import { keepAlive } from './late-answer'
import { OpenCalls } from './open-calls'
import { readMessage } from './read-message'
import { Refusal, RPC_INVALID_PARAMS, RPC_INVALID_REQUEST, RPC_NO_METHOD, refuse, rpcError } from './refusal'
import { serveMessage, toolNames } from './serve-message'
import { type ToolServer, toolText } from './tool-server'

const RECEIVE_MS = 30_000
const METHODS = ['initialize', 'ping', 'tools/list', 'tools/call']

/** A tool server that a conversation can use now. */
export interface ServerEntry {
  name: string
  server(): Promise<ToolServer>
}

export interface GatewayOptions {
  /** Decides whether a tool call may run. `signal` aborts when the agent no longer waits for the call. */
  decide(sessionKey: string, tool: string, input: unknown, signal: AbortSignal): Promise<ToolDecision>
  servers(sessionKey: string): ServerEntry[]
  /** How long the headers and the body of a request may take to arrive. */
  receiveMs?: number
  /** How often a long call sends something, so that the agent does not give up. */
  aliveMs?: number
}

/**
 * Serves our tool servers over HTTP to agents that cannot run them in their own process. Accepts connections from this
 * PC only.
 */
export class Gateway {
  private readonly access = new GatewayAccess()
  private readonly calls = new OpenCalls()
  private readonly server
  private port = 0
  private closed = false

  constructor(private readonly options: GatewayOptions) {
    this.server = createServer({ headersTimeout: options.receiveMs ?? RECEIVE_MS }, (request, response) => {
      this.handleRequest(request, response).catch((error: unknown) => refuse(request, response, error))
    })
  }

  /** Rejects if no port is available. */
  listen(): Promise<void> {
    return new Promise((resolve, reject) => {
      this.server.on('error', reject) // later errors belong to single connections and are ignored
      this.server.listen(0, '127.0.0.1', () => {
        this.port = (this.server.address() as AddressInfo).port
        resolve()
      })
    })
  }

  url(sessionKey: string, display: string): string {
    return `http://127.0.0.1:${this.port}/mcp/${uniqueName(this.access.of(sessionKey), display)}`
  }

  /** The conversation's servers, with the names and addresses for its agent. */
  names(sessionKey: string): GatewayGrant['servers'] {
    const access = this.access.of(sessionKey)
    return this.options.servers(sessionKey).map(({ name: display }) => ({
      display,
      name: uniqueName(access, display),
      url: this.url(sessionKey, display),
    }))
  }

  token(sessionKey: string): string {
    return this.access.of(sessionKey).token
  }

  /** Makes the conversation's token invalid. The next agent gets a new one. */
  rotate(sessionKey: string): void {
    this.access.revoke(sessionKey)
  }

  close(): Promise<void> {
    this.closed = true
    this.access.clear()
    return new Promise((resolve) => {
      this.server.close(() => resolve())
      this.server.closeAllConnections()
    })
  }

  private async handleRequest(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const access = this.authenticate(request)
    const name = /^\/mcp\/([^?]*)/.exec(request.url ?? '')?.[1]
    const entry = this.serversFor(access).find((one) => uniqueName(access, one.name) === name)
    if (!entry) throw new Refusal(404, { error: 'not found' })

    const message = await readMessage(request, this.options.receiveMs ?? RECEIVE_MS)
    const method = text(message.method)
    if (method && !METHODS.includes(method) && !method.startsWith('notifications/')) {
      throw new Refusal(200, rpcError(RPC_NO_METHOD, 'Method not found', message.id))
    }
    this.calls.handleMessage(uniqueName(access, entry.name), message)
    const stopKeepAlive = keepAlive(response, this.options.aliveMs)
    try {
      const allowed =
        method === 'tools/call' ? await this.askForConsent(message, access, entry, response) : message
      await serveMessage(await entry.server(), request, response, allowed)
    } finally {
      stopKeepAlive()
    }
  }

  /** Returns the access of the agent that sends the request. Refuses web pages in a browser on this PC. */
  private authenticate({ headers, method }: IncomingMessage): Access {
    if (headers.host !== `127.0.0.1:${this.port}` && headers.host !== `localhost:${this.port}`) {
      throw new Refusal(421, { error: 'wrong host' })
    }
    if (headers.origin !== undefined) throw new Refusal(403, { error: 'no browsers' })
    if (method !== 'POST') throw new Refusal(405, { error: 'POST only' })
    const [, token] = /^Bearer (.*)$/s.exec(headers.authorization ?? '') ?? []
    const access = token === undefined ? undefined : this.access.find(token)
    if (!access) throw new Refusal(401, { error: 'unknown token' })
    return access
  }

  /** Asks for consent to a tool call. Returns the message with the input that was allowed. */
  private async askForConsent(
    message: Fields,
    access: Access,
    entry: ServerEntry,
    response: ServerResponse,
  ): Promise<Fields> {
    const { id, params } = message
    const { name, arguments: input = {} } = isRecord(params) ? params : {}
    const tool = text(name)
    if (!tool || !isRecord(input)) throw new Refusal(200, rpcError(RPC_INVALID_PARAMS, 'Invalid params', id))
    if (id === undefined || id === null) {
      throw new Refusal(400, rpcError(RPC_INVALID_REQUEST, 'tools/call needs an id'))
    }
    const gone = this.calls.add(uniqueName(access, entry.name), id, response)
    if (!(await toolNames(await entry.server())).has(tool)) {
      throw new Refusal(200, rpcError(RPC_INVALID_PARAMS, `Unknown tool: ${tool}`, id))
    }
    const fullName = `mcp__${entry.name}__${tool}`
    const decision = await this.options.decide(access.sessionKey, fullName, input, gone)

    // The person may have answered after hours, so check again that the agent waits and has the server.
    const isStillWanted = !this.closed && !gone.aborted && this.access.isValid(access)
    if (!isStillWanted || !this.serversFor(access).some((one) => one.name === entry.name)) {
      throw new Refusal(410, { error: 'gone' })
    }
    if (decision.behavior !== 'allow') {
      throw new Refusal(200, { jsonrpc: '2.0', id, result: toolText(decision.message || 'denied', true) })
    }
    return 'updatedInput' in decision
      ? { ...message, params: { ...(params as Fields), arguments: decision.updatedInput } }
      : message
  }

  private serversFor({ sessionKey }: Access): ServerEntry[] {
    return this.options.servers(sessionKey)
  }
}

const uniqueName = ({ suffix }: Access, display: string): string => `${display}-${suffix}`

export const startGateway = async (options: GatewayOptions): Promise<Gateway> => {
  const gateway = new Gateway(options)
  await gateway.listen()
  return gateway
}
