import { appTexts } from './app'
import { attachmentTexts } from './attachments'
import { chatTexts } from './chat'
import { modeTexts } from './modes'
import { railTexts } from './rail'
import { setupTexts } from './setup'
import { sideTexts } from './side'
import { sidebarTexts } from './sidebar'

/** Every word that the screens show, by its key. */
export const UI = {
  ...appTexts,
  ...sidebarTexts,
  ...railTexts,
  ...chatTexts,
  ...attachmentTexts,
  ...modeTexts,
  ...sideTexts,
  ...setupTexts,
} as const
