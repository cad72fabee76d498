import { createContext } from 'react'

/** Puts text into the conversation's message box, in place of the draft. */
export const FollowUpContext = createContext<((text: string) => void) | undefined>(undefined)
