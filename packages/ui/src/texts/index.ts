import { appTexts } from './app'
import { attachmentTexts } from './attachments'
import { chatTexts } from './chat'
import { docTexts } from './docs'
import { githubTexts } from './github'
import { handoffTexts } from './handoff'
import { sidebarTexts } from './sidebar'
import { subagentTexts } from './subagents'

/** The texts that several screens share. Every area keeps the rest in its own `texts.ts`. */
export const UI = {
  noCloud: '이 앱에는 계정 서버가 설정되어 있지 않아서 로그인과 다른 기기 연결을 쓸 수 없어요.',
  ...appTexts,
  ...sidebarTexts,
  ...githubTexts,
  ...subagentTexts,
  ...handoffTexts,
  ...chatTexts,
  ...attachmentTexts,
  ...docTexts,
} as const
