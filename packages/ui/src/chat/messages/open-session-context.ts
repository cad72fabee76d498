import { createContext } from 'react'

/** Opens another conversation. It is in the same project unless a `projectId` is given. */
export type OpenSession = (key: string, projectId?: string) => void

export const OpenSessionContext = createContext<OpenSession | undefined>(undefined)
