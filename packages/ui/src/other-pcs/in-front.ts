import { createContext } from 'react'

/** False on a PC's screen while another PC's screen covers it. */
export const InFront = createContext(true)
