import { createContext } from 'react'

/** Puts words into the message box of the conversation, in place of what is written there. */
export const FollowUpContext = createContext<((text: string) => void) | undefined>(undefined)
