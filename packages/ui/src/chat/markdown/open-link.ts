import { createContext } from 'react'

/** Opens a web address and says whether it did; if not, the link opens as a plain one. */
export type OpenLink = (address: string) => boolean

export const OpenLinkContext = createContext<OpenLink | null>(null)
