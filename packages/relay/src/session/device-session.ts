import {
  DEVICE_EVENTS,
  type DeviceReply,
  type Fields,
  fields,
  fitsInBytes,
  holdsLongText,
  PC_ONLY_ERROR,
  parseJson,
  RELAY_PART_BYTES,
  replyTexts,
} from '@pelmoria/contract'
import { deviceParams } from './device-params'
import { KeptAnswers } from './kept-answers'
import { longReplyTexts } from './long-reply'
import { OfficeWatches } from './office-watches'
import { Outbox } from './outbox'
import { smallResult } from './small-results'

const MAX_ID_LENGTH = 128
const ANSWER_BYTES = 4 * 1024 * 1024

/** The engine with untyped method names, since devices send any text. */
export interface DeviceEngine {
  call(method: string, params: Fields): unknown
  onEvent(listener: (event: { type: string }) => void): () => void
}

export interface DeviceSessionOptions {
  engine: DeviceEngine
  send(text: string): void
  stillPaired?(): boolean
  /** Called after the session has replied "unauthorized". */
  onRevoked?(): void
  /** The replies from the device's earlier connections. */
  answers?: KeptAnswers
  partBytes?: number
  historyMaxBytes?: number
}

interface DeviceSession {
  /** Resolves once the request is answered or ignored. */
  receive(text: string): Promise<void>
  close(): void
}

/** Lets a paired device call engine methods and receive events, as far as the lists in the contract allow. */
export const createDeviceSession = ({
  engine,
  send,
  stillPaired,
  onRevoked,
  answers = new KeptAnswers(),
  partBytes = RELAY_PART_BYTES,
  historyMaxBytes = ANSWER_BYTES,
}: DeviceSessionOptions): DeviceSession => {
  const outbox = new Outbox(send)
  const office = new OfficeWatches((method, params) => engine.call(method, params))
  let open = true
  let longEvents = 0

  const sendRecord = (record: DeviceReply | { id: string; event: object }) => {
    if (holdsLongText(record)) return outbox.add(longReplyTexts(record, partBytes))
    const json = JSON.stringify(record)
    // The JSON is split only while it is sent. If it is long, the outbox first lets other work run.
    return outbox.add(replyTexts(record.id, json, partBytes), json.length)
  }

  const stopListening = engine.onEvent((event) => {
    if (!DEVICE_EVENTS.has(event.type)) return
    const whole = JSON.stringify({ event })
    void (fitsInBytes(whole, partBytes)
      ? outbox.add([whole])
      : sendRecord({ id: `ev-${++longEvents}`, event }))
  })

  const call = (method: string, params: Fields): unknown => {
    if (method === 'office.watch') return office.watch(params)
    if (method === 'office.unwatch') return office.unwatch(params)
    return engine.call(method, params)
  }

  return {
    async receive(text) {
      if (!open) return
      const request = fields(parseJson(text))
      const { id } = request
      if (typeof id !== 'string' || id.length > MAX_ID_LENGTH) return
      if (stillPaired?.() === false) {
        // Bypass the queue, since the connection is closed next.
        send(JSON.stringify({ id, error: 'unauthorized', code: 'unauthorized' } satisfies DeviceReply))
        return onRevoked?.()
      }
      const method = typeof request.method === 'string' ? request.method : ''
      const params = deviceParams(method, request.params)
      if (!params) return sendRecord({ id, error: PC_ONLY_ERROR, code: 'pc_only' })
      const { once: onceId, done: confirmedIds } = request
      if (Array.isArray(confirmedIds)) answers.finish(confirmedIds)
      const answer = async () => smallResult(method, await call(method, params), historyMaxBytes)
      try {
        const result = await (typeof onceId === 'string' ? answers.once(onceId, answer) : answer())
        if (open) return sendRecord({ id, result })
      } catch (error) {
        return sendRecord({ id, error: error instanceof Error ? error.message : String(error) })
      }
    },

    close() {
      if (!open) return
      open = false
      outbox.close()
      stopListening()
      office.unwatchAll()
    },
  }
}
