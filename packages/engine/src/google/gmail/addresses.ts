// The people in a header, or in a list that was typed or pasted.
import { header } from './message-parts'
import type { GmailMessage } from './records'

/**
 * One entry of an address list, up to a comma, a semicolon or the end of its address in brackets. Quotation marks and
 * comments may hold any of these, and ":;" ends an empty group.
 */
const ENTRY =
  /(?:(?<!\\)"(?:[^"\\]|\\.)*"|\([^()]*\)|:;|<(?![^<>@]*@[^<>]*>)|[^,;<])*(?:<[^<>]*>(?:\s*\([^()]*\))*)?/g

/** With the comments behind it. */
const WORD = /(?:(?<!\\)"(?:[^"\\]|\\.)*"|\([^()]*\)|\S)+(?:\s+\([^()]*\))*/g

const ADDRESS = /^[^<>"()@\s]+@[^<>"()@\s]+(?=(?:\s*\([^()]*\))*$)/

/**
 * The people of a pasted column or sheet come with only blanks between them, where an address ends each. One right before
 * brackets is their name.
 */
const separate = (entry: string): string[] => {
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

/** The people of a list, each with the name and comments that stand with the address. */
export const entriesOf = (list: string): string[] =>
  (list.match(ENTRY) ?? []).flatMap((entry) => separate(entry.trim())).filter(Boolean)

/** Without names in quotation marks and comments, which may hold the address of someone else. */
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
