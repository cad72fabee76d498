import { createContext } from 'react'

/** Opens a web address and says whether it did; if not, the link opens as a plain one. */
type OpenLink = (address: string) => boolean

export const OpenLinkContext = createContext<OpenLink | null>(null)

/** Takes a conversation's link, or says that it does not. */
type LinkOpener = (sessionKey: string, url: string) => boolean

const openers = new Set<LinkOpener>()

/** Gives the remover. */
export const onOpenLink = (opener: LinkOpener): (() => void) => {
  openers.add(opener)
  return () => void openers.delete(opener)
}

/** Whether the rail of that conversation took the address. */
export const openLinkInRail = (sessionKey: string, url: string): boolean =>
  [...openers].some((opener) => opener(sessionKey, url))
