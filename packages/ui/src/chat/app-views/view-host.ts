import { type AppCard, type AppView, type Fields, fields, isRecord } from '@pelmoria/contract'
import { isWebLink } from '../markdown/addresses'
import { type DisplayMode, initializeResult, MAX_H } from './initialize-result'
import { type RpcCall, readRpc } from './read-rpc'
import { APP_FRAME_COPY } from './texts'
import { viewCsp } from './view-csp'

const MIN_H = 120
const CALLS_MAX = 30
const CALLS_MS = 60_000
const MAX_MESSAGE_LENGTH = 4000

const FAILED = -32000
const NO_METHOD = -32601
const BAD_PARAMS = -32602

class RpcError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message)
  }
}

/** The content of a view, and the functions through which it reaches the application. */
export interface ViewHost {
  card: AppCard
  view: AppView
  displayMode: DisplayMode
  post(message: object): void
  callTool(tool: string, args: object): Promise<object>
  readResource(uri: string): Promise<AppView>
  openLink(address: string): void
  /** Puts text into the message box, where there is one. */
  followUp?: (text: string) => void
  /** Whether the person has just clicked or typed in the view. Each such act counts only once. */
  consumeAct(): boolean
  setDisplayMode(mode: DisplayMode): void
  setHeight(height: number): void
}

/** Allows 30 calls within a minute. */
export class CallLimit {
  #calls: number[] = []

  tryAcquire(now = Date.now()): boolean {
    this.#calls = this.#calls.filter((at) => now - at <= CALLS_MS)
    if (this.#calls.length >= CALLS_MAX) return false
    this.#calls.push(now)
    return true
  }
}

/** Handles a message from a view, and answers it if it is a request. */
export const handleViewMessage = async (data: unknown, host: ViewHost, calls: CallLimit): Promise<void> => {
  if (isRecord(data) && data.source === 'pelmoria-app' && data.type === 'ready') {
    const { html, csp } = host.view
    host.post({ type: 'pelmoria-app:render', html, csp: viewCsp(csp) })
    return
  }
  const call = readRpc(data)
  if (!call) return
  if (call.id === undefined) {
    handleNotification(call, host)
    return
  }
  const answer = { jsonrpc: '2.0', id: call.id }
  try {
    host.post({ ...answer, result: await resultOf(call, host, calls) })
  } catch (error) {
    const code = error instanceof RpcError ? error.code : FAILED
    host.post({ ...answer, error: { code, message: error instanceof Error ? error.message : String(error) } })
  }
}

export const notification = (method: string, params: object) => ({ jsonrpc: '2.0', method, params })

const handleNotification = ({ method, params }: RpcCall, { card, post, setHeight }: ViewHost): void => {
  if (method === 'ui/notifications/initialized') {
    post(notification('ui/notifications/tool-input', { arguments: card.input }))
    post(notification('ui/notifications/tool-result', card.result))
  } else if (method === 'ui/notifications/size-changed') {
    const height = Number(params.height)
    if (Number.isFinite(height)) setHeight(Math.round(Math.min(Math.max(height, MIN_H), MAX_H)))
  }
}

const resultOf = async ({ method, params }: RpcCall, host: ViewHost, calls: CallLimit): Promise<object> => {
  switch (method) {
    case 'ui/initialize':
      return initializeResult(host.card, host.displayMode)
    case 'tools/call':
      if (!calls.tryAcquire()) throw new Error(APP_FRAME_COPY.tooMany)
      return host.callTool(textOf(params, 'name'), fields(params.arguments))
    case 'resources/read': {
      const { uri, html } = await host.readResource(textOf(params, 'uri'))
      return { contents: [{ uri, mimeType: 'text/html;profile=mcp-app', text: html }] }
    }
    case 'ui/open-link': {
      const { url } = params
      if (typeof url !== 'string' || !isWebLink(url)) throw new Error('Invalid URL')
      if (!host.consumeAct()) throw new Error('Link opening denied')
      host.openLink(url)
      return {}
    }
    case 'ui/message': {
      const text = messageText(params.content)
      if (!text || !host.followUp || !host.consumeAct()) throw new Error('Message sending denied')
      host.followUp(text)
      return {}
    }
    case 'ui/request-display-mode': {
      const isFull = host.displayMode === 'fullscreen'
      // Without this limit the person could not leave a view that asks for the full screen again and again.
      const mode = params.mode === 'fullscreen' && (isFull || host.consumeAct()) ? 'fullscreen' : 'inline'
      host.setDisplayMode(mode)
      return { mode }
    }
    case 'ping':
    case 'ui/update-model-context':
      return {}
    default:
      throw new RpcError(NO_METHOD, `Method not found: ${method}`)
  }
}

const textOf = (params: Fields, name: string): string => {
  const text = params[name]
  if (typeof text !== 'string') throw new RpcError(BAD_PARAMS, `${name} is required`)
  return text
}

/** The text of a message. `content` is one block or a list of blocks. */
const messageText = (content: unknown): string =>
  [content]
    .flat()
    .flatMap((block) =>
      isRecord(block) && block.type === 'text' && typeof block.text === 'string' ? [block.text] : [],
    )
    .join('\n')
    .trim()
    .slice(0, MAX_MESSAGE_LENGTH)
