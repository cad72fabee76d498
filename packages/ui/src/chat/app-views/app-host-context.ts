import type { EngineClient } from '@pelmoria/contract'
import { createContext } from 'react'

export interface AppHost {
  client: EngineClient
  sessionKey: string
}

/** The conversation whose tool servers a view may call; null where it cannot call any. */
export const AppHostContext = createContext<AppHost | null>(null)
