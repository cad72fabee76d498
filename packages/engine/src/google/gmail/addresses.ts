// Parses the people in a mail header, or in a typed or pasted list.
import { header } from './message-parts'
import type { GmailMessage } from './records'

/**
 * One entry of an address list. It ends at a comma, at a semicolon or after an address in angle brackets. Quoted names
 * and comments may contain any of these, and ":;" ends an empty group.
 */
const ENTRY =
  /(?:(?<!\\)"(?:[^"\\]|\\.)*"|\([^()]*\)|:;|<(?![^<>@]*@[^<>]*>)|[^,;<])*(?:<[^<>]*>(?:\s*\([^()]*\))*)?/g

/** A word with the comments in parentheses that follow it. */
const WORD = /(?:(?<!\\)"(?:[^"\\]|\\.)*"|\([^()]*\)|\S)+(?:\s+\([^()]*\))*/g

const ADDRESS = /^[^<>"()@\s]+@[^<>"()@\s]+(?=(?:\s*\([^()]*\))*$)/

/**
 * Splits an entry that was pasted from a column or sheet, where only blanks separate the people. Each ends with an
 * address. A bare address right before one in angle brackets is part of that person's name.
 */
const splitPastedEntry = (entry: string): string[] => {
  const words = entry.match(WORD) ?? []
  const people: string[] = []
  let begin = 0
  for (const [at, word] of words.entries()) {
    if (!ADDRESS.test(word) || words[at + 1]?.startsWith('<')) continue
    const name = words.slice(begin, at).join(' ')
    people.push(/[\p{L}\d]/u.test(name) ? `${name} ${word.replace(ADDRESS, '<$&>')}` : word)
    begin = at + 1
  }
  return people.length > 0 ? [...people, words.slice(begin).join(' ')] : [entry]
}

/** The people of a list, each with name, address and comments. */
export const entriesOf = (list: string): string[] =>
  (list.match(ENTRY) ?? []).flatMap((entry) => splitPastedEntry(entry.trim())).filter(Boolean)

/** Quoted names and comments. They are removed first, since they may contain someone else's address. */
const QUOTED = /(?<!\\)"(?:[^"\\]|\\.)*"|\([^()]*\)/g

const addressIn = (entry: string): string => {
  const bare = entry.replace(QUOTED, ' ')
  const address = bare
    .slice(bare.lastIndexOf('<') + 1)
    .replace(/>.*/s, '')
    .trim()
  return /^[^\s@]+@[^\s@]+$/.test(address) ? address : ''
}

/** The addresses of a header as they are written, each once. */
export const addressesOf = (value: string): string[] => {
  const addresses = entriesOf(value).map(addressIn).filter(Boolean)
  const lower = addresses.map((address) => address.toLowerCase())
  return addresses.filter((address, at) => lower.indexOf(address.toLowerCase()) === at)
}

/** The first address of a header, in lower case; empty when it has none. */
export const addressOf = (value: string): string => addressesOf(value)[0]?.toLowerCase() ?? ''

/** The addresses that a reply goes to; empty when the mail names none. */
export const replyRecipient = ({ payload }: Pick<GmailMessage, 'payload'>): string =>
  addressesOf(header(payload, 'Reply-To')).join(', ') || addressesOf(header(payload, 'From')).join(', ')
