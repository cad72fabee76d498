import { accountTexts } from './accounts'
import { appTexts } from './app'
import { appViewTexts } from './app-views'
import { attachmentTexts } from './attachments'
import { chatTexts } from './chat'
import { githubTexts } from './github'
import { handoffTexts } from './handoff'
import { modeTexts } from './modes'
import { railTexts } from './rail'
import { setupTexts } from './setup'
import { sideTexts } from './side'
import { sidebarTexts } from './sidebar'
import { subagentTexts } from './subagents'
import { threadTexts } from './threads'

/** Every word that the screens show, by its key. */
export const UI = {
  ...appTexts,
  ...accountTexts,
  ...sidebarTexts,
  ...railTexts,
  ...chatTexts,
  ...attachmentTexts,
  ...appViewTexts,
  ...modeTexts,
  ...handoffTexts,
  ...threadTexts,
  ...subagentTexts,
  ...sideTexts,
  ...setupTexts,
  ...githubTexts,
} as const
