import type { EngineClient } from '@pelmoria/contract'
import { createContext } from 'react'

export interface AppHost {
  client: EngineClient
  sessionKey: string
}

/** The conversation through which views reach their tool servers; null where they cannot. */
export const AppHostContext = createContext<AppHost | null>(null)
