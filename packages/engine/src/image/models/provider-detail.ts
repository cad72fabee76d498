import { cut } from '../../core'
import { scrub } from '../keys/scrub'

const DETAIL_MAX = 200

/** A provider's own error message without the key. Empty if there is none. */
export const detailOf = (message: unknown, key: string): string =>
  typeof message === 'string' ? cut(scrub(message, key), DETAIL_MAX) : ''

export const withDetail = (ours: string, message: unknown, key: string): string => {
  const detail = detailOf(message, key)
  return detail ? `${ours} · ${detail}` : ours
}
