// Shortens results for phones and other PCs, since the relay connection may be slow.
import { isRecord, records } from '@pelmoria/contract'

const WITH_FRAME = ['slides.edit', 'slides.batch', 'slides.undo', 'slides.redo']
const WITH_DECK = ['slides.create', 'slides.rename', 'slides.copy']

export const smallResult = (method: string, result: unknown, maxBytes: number): unknown => {
  if (method === 'session.history' || method === 'zun.history') return trimHistory(result, maxBytes)
  return method === 'slides.assets' ? smallAssets(result, maxBytes) : withoutPages(method, result)
}

const jsonBytes = (value: unknown) => Buffer.byteLength(JSON.stringify(value))

/** Halves the history, dropping the older messages, until it fits. The last message always stays. */
const trimHistory = (history: unknown, maxBytes: number): unknown => {
  if (!isRecord(history) || !Array.isArray(history.messages)) return history
  const { messages } = history
  // Count from the newest message, so that a huge history is never serialised as a whole.
  let room = maxBytes - jsonBytes({ ...history, messages: [] }) + 1 // the last message has no comma
  const newestThatDoesNotFit = messages.findLastIndex((message) => {
    room -= jsonBytes(message) + 1
    return room < 0
  })
  let kept = messages.length
  while (kept > 1 && messages.length - kept <= newestThatDoesNotFit) kept = Math.floor(kept / 2)
  return { ...history, messages: messages.slice(messages.length - kept) }
}

/** Keeps previews only as long as they fit into the limit. */
const smallAssets = (result: unknown, maxBytes: number): unknown => {
  if (!isRecord(result) || !Array.isArray(result.assets)) return result
  let room = maxBytes
  const assets = records(result.assets).map((asset) => {
    const { preview } = asset
    if (typeof preview !== 'string' || preview.length > room) return { ...asset, preview: null }
    room -= preview.length
    return asset
  })
  return { ...result, assets }
}

/** Removes the HTML of slides from a result. Devices load it with "slides.frames". */
export const withoutPages = (method: string, result: unknown): unknown => {
  if (!isRecord(result)) return result
  if (WITH_FRAME.includes(method) && isRecord(result.frame))
    return { ...result, frame: { ...result.frame, html: '' } }
  if (WITH_DECK.includes(method) && isRecord(result.deck))
    return { ...result, deck: { ...result.deck, first: null } }
  return result
}
