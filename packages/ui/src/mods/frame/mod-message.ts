/*
 * Turns an unknown value from a mod's frame into one of a few typed messages, or undefined. The
 * source is checked first, then each type has its text or target cleaned and limited.
 */
import { fields, plainName } from '@pelmoria/contract'

const TEXT_MAX = 2000
const NOTIFY_MAX = 80
const WEB_LINK = /^https?:\/\/(?![/\\])[^\s"'<>]+$/i
/**
 * A name cannot start with a dot or contain a slash, which leaves out subfolders.
 */
const DOCUMENT = /^(?:\.pelmoria\/docs\/)?([\w가-힣][\w가-힣. -]{0,120}\.md)$/

type OpenTarget = { kind: 'url'; url: string } | { kind: 'doc'; name: string }

type ModMessage =
  { type: 'ready' } | { type: 'send' | 'notify'; text: string } | { type: 'open'; target: OpenTarget }

/** Validates a message from a mod's frame. Returns undefined for anything invalid. */
export const readModMessage = (data: unknown): ModMessage | undefined => {
  const { source, type, text, target } = fields(data)
  if (source !== 'pelmoria-mod') return undefined
  if (type === 'ready') return { type }
  if (type === 'open' && typeof target === 'string' && target.length <= TEXT_MAX) {
    const read = modOpenTarget(target.trim())
    return read && { type, target: read }
  }
  if ((type !== 'send' && type !== 'notify') || typeof text !== 'string') return undefined
  // Trimmed before the cut, so leading spaces do not use up the limit.
  const words = text.trim().slice(0, TEXT_MAX)
  const shown = type === 'send' ? words : toastText(words)
  return shown ? { type, text: shown } : undefined
}

const toastText = (text: string): string => {
  // Spreading splits by code point, so the cut cannot halve an emoji. 100 of them become 79 and an
  // ellipsis.
  const letters = [...plainName(text)]
  return letters.length > NOTIFY_MAX ? `${letters.slice(0, NOTIFY_MAX - 1).join('')}…` : letters.join('')
}

const modOpenTarget = (target: string): OpenTarget | undefined => {
  if (WEB_LINK.test(target)) return { kind: 'url', url: target }
  const name = DOCUMENT.exec(target)?.[1]
  return name && !name.includes('..') ? { kind: 'doc', name } : undefined
}
