/** A paired device's call of an engine method. */
export interface DeviceRequest {
  /** The contract version. Only other PCs send it. */
  v?: number
  id: string
  method: string
  params?: object
  /** Identifies a request across reconnects: a repeated one gets the first reply, and nothing is done twice. */
  once?: string
  /** Earlier `once` ids whose replies have arrived, so that the PC can forget them. */
  done?: string[]
}

export type DeviceReply =
  { id: string; result: unknown } | { id: string; error: string; code?: 'unauthorized' | 'pc_only' }

/** A part of a record whose JSON is too long for one message. */
export interface ReplyPart {
  id: string
  part: number
  parts: number
  text: string
}
