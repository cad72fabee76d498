export type Fields = Record<string, unknown>

/** What a view asks, or with no id only tells. */
export interface RpcCall {
  id?: string | number
  method: string
  params: Fields
}

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The call in a message of a view; undefined for anything else, answers included, since nothing is asked of views. */
export const readRpc = (data: unknown): RpcCall | undefined => {
  if (!isRecord(data) || data.jsonrpc !== '2.0' || typeof data.method !== 'string') return undefined
  const { id, method, params } = data
  const isId = typeof id === 'string' || Number.isFinite(id)
  return { ...(isId && { id: id as string | number }), method, params: isRecord(params) ? params : {} }
}
