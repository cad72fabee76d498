import type { Readable, Writable } from 'node:stream'
import { type Fields, fields, isRecord, parseJson, wellFormed } from '@pelmoria/contract'
import { bounded } from '../../core'
import { readLines } from '../../process'
import { INTERNAL_ERROR, METHOD_NOT_FOUND, ProgramGone, RpcError } from './rpc-error'

const STDERR_LINES = 8
const STDERR_LINE_CHARS = 500
/** How long output may still arrive after the program's exit. */
const DRAIN_MS = 2000

interface RpcChild {
  stdin: Writable
  stdout: Readable
  stderr: Readable
  /** The exit code; null if the program did not start or was ended by a signal. */
  exited: Promise<number | null>
}

type NotificationHandler = (method: string, params: unknown) => void
type RequestHandler = (method: string, params: unknown, id: unknown) => unknown

export interface RpcPeer {
  /** Sends a request and resolves with its result. Has no time limit; callers set their own. */
  request(method: string, params?: unknown): Promise<unknown>
  /** Returns false if the program has closed its input. */
  notify(method: string, params?: unknown): boolean
  onNotification(handler: NotificationHandler): void
  /** Handles output lines that are no messages. */
  onText(handler: (line: string) => void): void
  /** The handler's result or error is sent as the response. */
  onRequest(handler: RequestHandler): void
  readonly closed: Promise<{ code: number | null; stderrTail: string }>
}

interface PendingCall {
  resolve(result: unknown): void
  reject(error: RpcError): void
}

/** Replaces half surrogate pairs. Otherwise Codex would drop the whole message, and its turn would never begin. */
const withoutLoneSurrogates = (_key: string, value: unknown) =>
  typeof value === 'string' ? wellFormed(value) : value

/** JSON-RPC with a program over its standard input and output, one message per line. */
export const rpcOverChild = ({ stdin, stdout, stderr, exited }: RpcChild): RpcPeer => {
  const pending = new Map<unknown, PendingCall>()
  const stderrTail: string[] = []
  let lastId = 0
  let open = true
  let handleNotification: NotificationHandler = () => {}
  let handleText = (_line: string) => {}
  let handleRequest: RequestHandler = (method) => {
    throw new RpcError(METHOD_NOT_FOUND, `Method not found: ${method}`)
  }

  const writeMessage = (message: object): boolean => {
    if (!open || !stdin.writable) return false
    stdin.write(`${JSON.stringify(message, withoutLoneSurrogates)}\n`)
    return true
  }

  const answerRequest = async (method: string, { id, params }: Fields) => {
    try {
      writeMessage({ id, result: (await handleRequest(method, params, id)) ?? null })
    } catch (error) {
      const { code, message, data } =
        error instanceof RpcError ? error : new RpcError(INTERNAL_ERROR, 'Internal error')
      writeMessage({ id, error: { code, message, data } })
    }
  }

  const settleCall = ({ id, error, result }: Fields) => {
    const call = pending.get(id)
    pending.delete(id)
    if (!error) return call?.resolve(result)
    const { code, message, data } = fields(error)
    call?.reject(new RpcError(Number(code ?? INTERNAL_ERROR), String(message ?? ''), data))
  }

  const receive = (line: string) => {
    const message = parseJson(line)
    if (!isRecord(message)) return handleText(line)
    const { method, id, params } = message
    if (typeof method !== 'string') {
      if ('id' in message) settleCall(message)
    } else if (id !== undefined && id !== null) {
      answerRequest(method, message)
    } else {
      try {
        handleNotification(method, params)
      } catch {
        // An error in the handler must not stop later messages.
      }
    }
  }

  const close = (code: number | null) => {
    open = false
    for (const call of pending.values()) call.reject(new ProgramGone('child exited'))
    pending.clear()
    return { code, stderrTail: stderrTail.join('\n') }
  }

  stdin.on('error', () => {}) // the program ended before it had read everything
  const drained = Promise.all([
    readLines(stdout, receive),
    readLines(stderr, (line) => {
      stderrTail.push(line.slice(0, STDERR_LINE_CHARS))
      if (stderrTail.length > STDERR_LINES) stderrTail.shift()
    }),
  ])

  return {
    request: (method, params) =>
      new Promise((resolve, reject) => {
        if (!open) return reject(new ProgramGone('child exited'))
        const id = ++lastId
        if (!writeMessage({ id, method, params })) return reject(new ProgramGone('child stdin is closed'))
        pending.set(id, { resolve, reject })
      }),
    notify: (method, params) => writeMessage({ method, params }),
    onNotification(handler) {
      handleNotification = handler
    },
    onText(handler) {
      handleText = handler
    },
    onRequest(handler) {
      handleRequest = handler
    },
    closed: exited.then(
      async (code) => {
        await bounded(drained, { ms: DRAIN_MS }).catch(() => {}) // a child of the program may still hold the pipe open
        return close(code)
      },
      () => close(null),
    ),
  }
}
