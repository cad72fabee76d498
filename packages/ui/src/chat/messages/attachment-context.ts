import type { EngineClient } from '@pelmoria/contract'
import { createContext } from 'react'

/** Gives the messages their pictures and files; null where none can be read. */
export const AttachmentContext = createContext<EngineClient | null>(null)
