import { DEVICE_METHODS, type Fields, fields } from '@pelmoria/contract'
import { isExactRecord } from '../e2ee/exact-record'

const DEVICE_SLIDE_EDITS = ['text', 'notes', 'comment']
const DEVICE_BATCH_EDITS = ['move', 'size', 'style', 'src']
const DEVICE_MARKED = ['meeting.start', 'meeting.appendAudio', 'meeting.noteCaptureGap', 'meeting.stop']
const DEFAULT_HISTORY_LIMIT = 200
const MAX_HISTORY_LIMIT = 500

const isOneOf = (kinds: string[], edit: unknown) => kinds.some((kind) => isExactRecord(edit, [kind]))

/** Whether a paired device may send these slide edits. */
const deviceBatch = (edits: unknown): boolean =>
  Array.isArray(edits) &&
  edits.every((entry) => isExactRecord(entry, ['at', 'edit']) && isOneOf(DEVICE_BATCH_EDITS, entry.edit))

const historyLimit = (limit: unknown): number =>
  typeof limit === 'number' && limit >= 1
    ? Math.min(Math.floor(limit), MAX_HISTORY_LIMIT)
    : DEFAULT_HISTORY_LIMIT

/** Prepares a device's params for the engine; undefined when only the PC itself may make this call. */
export const deviceParams = (method: string, sent: unknown): Fields | undefined => {
  if (!DEVICE_METHODS.has(method)) return undefined
  const params = fields(sent)
  if (DEVICE_MARKED.includes(method)) return { ...params, device: true }
  switch (method) {
    case 'approval.decide':
      return { ...params, fromDevice: true }
    case 'slides.decks':
      return { ...params, previews: false }
    case 'slides.edit':
      return isOneOf(DEVICE_SLIDE_EDITS, params.edit) ? params : undefined
    case 'slides.batch':
      return deviceBatch(params.edits) ? params : undefined
    case 'session.history':
    case 'zun.history':
      return { ...params, limit: historyLimit(params.limit) }
    default:
      return params
  }
}
