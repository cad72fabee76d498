import { type Fields, fields, isRecord } from '@pelmoria/contract'

/** A request of a view, or a notification if it has no id. */
export interface RpcCall {
  id?: string | number
  method: string
  params: Fields
}

/** Reads a view's message as a request or notification. Undefined for anything else, including responses. */
export const readRpc = (data: unknown): RpcCall | undefined => {
  if (!isRecord(data) || data.jsonrpc !== '2.0' || typeof data.method !== 'string') return undefined
  const { id, method, params } = data
  const isId = typeof id === 'string' || Number.isFinite(id)
  return { ...(isId && { id: id as string | number }), method, params: fields(params) }
}
