import { isRecord, type NoticeTarget, type SlideGo } from '@pelmoria/contract'

const isWhole = (value: unknown, least: number): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= least

export const readSlideGo = (value: unknown): SlideGo | null => {
  if (!isRecord(value)) return null
  const { sessionKey, deck, index, name, step, end } = value
  if (typeof sessionKey !== 'string' || typeof deck !== 'string') return null
  if (!isWhole(index, -1) || !isWhole(step, 0)) return null
  const named = typeof name === 'string'
  return { sessionKey, deck, index, step, ...(named && { name }), ...(end === true && { end }) }
}

export const readNoticeTarget = (value: unknown): NoticeTarget | null => {
  if (!isRecord(value)) return null
  const { kind, roomId, key, projectId } = value
  if (kind === 'zun' || kind === 'app') return { kind }
  if (kind === 'room' && typeof roomId === 'string') return { kind, roomId }
  if (kind === 'session' && typeof key === 'string' && (typeof projectId === 'string' || projectId === null))
    return { kind, key, projectId }
  return null
}
