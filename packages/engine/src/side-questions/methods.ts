import type { AsideMethods } from '@pelmoria/contract'
import type { BriefJobs } from '../agent-jobs'
import { PROVIDER_COPY } from '../agents'
import type { Handlers } from '../core'
import type { SessionManager } from '../sessions'
import type { SideQuestions } from './side-questions'
import { SIDE_COPY } from './texts'

interface AsideDeps {
  sessions: SessionManager
  sides: SideQuestions
  briefs: BriefJobs
}

/** Methods that request something about a conversation without sending a message to it. */
export const asideMethods = ({ sessions, sides, briefs }: AsideDeps): Handlers<AsideMethods> => ({
  'session.brief': ({ key }) => {
    briefs.request(sessions.existing(key).key)
    return { ok: true }
  },
  'session.sides': ({ key }) => ({
    items: sides.list(key),
    ready: sessions.existing(key).providerSessionId !== null,
  }),
  'session.side': ({ key, question }) => {
    const session = sessions.existing(key)
    if (session.lacks('side')) throw new Error(PROVIDER_COPY.claudeOnly(SIDE_COPY.feature))
    const { kind, cwd, accountDir, providerSessionId: providerSession, code } = session
    const source = { key, kind, cwd, accountDir, providerSession, codeMode: code.on === true }
    return { item: sides.ask(source, String(question ?? '')) }
  },
})
