import { createContext } from 'react'

/** Opens a web address and returns whether it did. If not, the link opens normally. */
type OpenLink = (address: string) => boolean

export const OpenLinkContext = createContext<OpenLink | null>(null)

/** Opens a link of a conversation. Returns whether it did. */
type LinkOpener = (sessionKey: string, url: string) => boolean

const openers = new Set<LinkOpener>()

/** Returns the unsubscribe function. */
export const onOpenLink = (opener: LinkOpener): (() => void) => {
  openers.add(opener)
  return () => void openers.delete(opener)
}

/** Opens the address in the rail of that conversation. Returns whether that was possible. */
export const openLinkInRail = (sessionKey: string, url: string): boolean =>
  [...openers].some((opener) => opener(sessionKey, url))
