import { createContext } from 'react'

/** Opens another conversation, of the same project unless it says otherwise. */
export type OpenSession = (key: string, projectId?: string) => void

export const OpenSessionContext = createContext<OpenSession | undefined>(undefined)
