/** A paired device's call of an engine method. */
export interface DeviceRequest {
  /** The contract version, which another PC adds. */
  v?: number
  id: string
  method: string
  params?: object
  /** The same id again, over a later line, gets the same answer. */
  once?: string
  /** Earlier `once` ids for which the device no longer waits. */
  done?: string[]
}

export type DeviceReply =
  { id: string; result: unknown } | { id: string; error: string; code?: 'unauthorized' | 'pc_only' }

/** A slice of the JSON text of a record that is too long to go whole. */
export interface ReplyPart {
  id: string
  part: number
  parts: number
  text: string
}
