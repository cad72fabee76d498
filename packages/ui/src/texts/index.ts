import { appTexts } from './app'
import { attachmentTexts } from './attachments'
import { chatTexts } from './chat'
import { githubTexts } from './github'
import { handoffTexts } from './handoff'
import { sidebarTexts } from './sidebar'
import { subagentTexts } from './subagents'

/** The texts that several screens share. Every area keeps the rest in its own `texts.ts`. */
export const UI = {
  ...appTexts,
  ...sidebarTexts,
  ...githubTexts,
  ...subagentTexts,
  ...handoffTexts,
  ...chatTexts,
  ...attachmentTexts,
} as const
