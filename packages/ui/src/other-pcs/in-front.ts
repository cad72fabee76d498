import { createContext } from 'react'

/** False on the screen of a PC that the screen of another one covers. */
export const InFront = createContext(true)
