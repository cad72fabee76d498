import { appTexts } from './app'
import { chatTexts } from './chat'
import { railTexts } from './rail'
import { sidebarTexts } from './sidebar'

/** Every word that the screens show, by its key. */
export const UI = { ...appTexts, ...sidebarTexts, ...railTexts, ...chatTexts } as const
