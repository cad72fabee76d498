import { header } from './message-parts'
import type { GmailMessage } from './records'

// Anyone can write these headers. The lookarounds keep each pattern from reading the same stretch again and again.
const IN_BRACKETS = /<(?=[^\s<>]+>)([^\s<>]+@[^\s<>]+)>/
const BARE = /(?<![^\s<>",;:()])[^\s<>",;:()]+@[^\s<>",;:()]+/
const NAME_OR_COMMENT = /(?<!\\)(?:"(?:[^"\\]|\\.)*"|\((?:[^()\\]|\\.)*\))/g

const firstAddress = (value: string): string => IN_BRACKETS.exec(value)?.[1] ?? BARE.exec(value)?.[0] ?? ''

/** The first address of a header, in lower case; empty when it has none. */
export const addressOf = (value: string): string => firstAddress(value).toLowerCase()

/** The addresses of a header as they are written, each once. */
export const addressesOf = (value: string): string[] => {
  const addresses = value.replace(NAME_OR_COMMENT, ' ').split(',').map(firstAddress).filter(Boolean)
  const lower = addresses.map((address) => address.toLowerCase())
  return addresses.filter((address, at) => lower.indexOf(address.toLowerCase()) === at)
}

/** The addresses that a reply goes to; empty when the mail names none. */
export const replyRecipient = ({ payload }: Pick<GmailMessage, 'payload'>): string =>
  addressesOf(header(payload, 'Reply-To')).join(', ') || addressesOf(header(payload, 'From')).join(', ')
