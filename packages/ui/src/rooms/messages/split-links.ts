import type { LinkPiece } from '../../chat'

const ADDRESS = /https?:\/\/[!-~]+/gi
const PUNCTUATION = `.,!?;:'"<>\``
const OPENERS: Record<string, string> = { ')': '(', ']': '[', '}': '{' }

/** Removes trailing punctuation that belongs to the sentence around the address. */
const trimEnd = (address: string): string => {
  const counts = new Map<string, number>()
  for (const character of address) counts.set(character, (counts.get(character) ?? 0) + 1)
  for (let end = address.length; ; end--) {
    const last = address.charAt(end - 1)
    const count = counts.get(last) ?? 0
    const opener = OPENERS[last]
    const dropped = opener ? count > (counts.get(opener) ?? 0) : PUNCTUATION.includes(last)
    if (!dropped) return address.slice(0, end)
    counts.set(last, count - 1)
  }
}

/** Splits a text into plain pieces and web addresses. An address ends before the first space or non-ASCII character. */
export const splitLinks = (text: string): LinkPiece[] => {
  const pieces: LinkPiece[] = []
  let from = 0
  for (const { 0: found, index } of text.matchAll(ADDRESS)) {
    const url = trimEnd(found)
    if (!/^https?:\/\/[^/\\.]/i.test(url)) continue
    pieces.push(text.slice(from, index), { url })
    from = index + url.length
  }
  return [...pieces, text.slice(from)].filter((piece) => piece !== '')
}
