import { type Fields, fields, isRecord } from '@pelmoria/contract'

/** What a view asks, or with no id only tells. */
export interface RpcCall {
  id?: string | number
  method: string
  params: Fields
}

/** The call in a message of a view; undefined for anything else, answers included, since nothing is asked of views. */
export const readRpc = (data: unknown): RpcCall | undefined => {
  if (!isRecord(data) || data.jsonrpc !== '2.0' || typeof data.method !== 'string') return undefined
  const { id, method, params } = data
  const isId = typeof id === 'string' || Number.isFinite(id)
  return { ...(isId && { id: id as string | number }), method, params: fields(params) }
}
