import type { EngineClient } from '@pelmoria/contract'
import { createContext } from 'react'

/** The client with which the messages load their pictures and files; null where none can be loaded. */
export const AttachmentContext = createContext<EngineClient | null>(null)
