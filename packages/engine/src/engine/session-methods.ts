/*
 * Turns calls by method name into operations on sessions. The first table takes a key and looks
 * the session up in the session manager; the second works on the manager's own sessions.zun and
 * needs no key. Both pass the session to the same helpers for sending, interrupting and reading
 * history, so the answers have one shape in both tables. The handlers keep no state of their own.
 */
import type { AssistantMethods, ConversationHistory, MethodResult, SessionMethods } from '@pelmoria/contract'
import type { ApprovalStore } from '../approvals'
import type { Handlers } from '../core'
import type { ProjectStore } from '../projects'
import type { Session, SessionManager } from '../sessions'

const NO_CONVERSATION = '대화를 찾을 수 없어요'
const NO_PROJECT = '프로젝트를 찾을 수 없어요'

interface SessionMethodDeps {
  sessions: SessionManager
  projects: ProjectStore
  approvals: ApprovalStore
}

export const sessionMethods = ({
  sessions,
  projects,
  approvals,
}: SessionMethodDeps): Handlers<SessionMethods> => {
  // Throws on an unknown key before the helper is called, so session.interrupt then fails at once
  // instead of returning a rejected promise.
  const find = (key: string): Session => {
    const session = sessions.get(key)
    if (!session) throw new Error(NO_CONVERSATION)
    return session
  }
  return {
    'session.list': ({ projectId }) => ({ sessions: sessions.list(projectId) }),
    'session.create': ({ projectId }) => {
      // Checked before the session is made, so an unknown project leaves no session behind.
      if (!projects.get(projectId)) throw new Error(NO_PROJECT)
      return { session: sessions.create(projectId).view() }
    },
    'session.send': ({ key, text, now }) => send(find(key), text, now),
    'session.history': ({ key, limit }) => historyOf(find(key), approvals, limit),
    'session.interrupt': ({ key, takeBack }) => interrupt(find(key), takeBack),
    'session.rename': ({ key, title }) => {
      const session = find(key)
      session.rename(title)
      return { session: session.view() }
    },
    'session.archive': ({ key, archived }) => {
      const session = find(key)
      // Gives the same error as an unknown key, so the caller cannot tell the two cases apart.
      if (session.kind !== 'project') throw new Error(NO_CONVERSATION)
      // A missing flag counts as false and therefore takes the session out of the archive.
      session.setArchived(archived === true)
      return { session: session.view() }
    },
    'session.remove': async ({ key }) => {
      // Does not go through find, so what an unknown key does is up to remove. The ok is sent
      // after the removal has finished.
      await sessions.remove(key)
      return { ok: true }
    },
  }
}

export const assistantMethods = ({
  sessions,
  approvals,
}: Pick<SessionMethodDeps, 'sessions' | 'approvals'>): Handlers<AssistantMethods> => ({
  'zun.send': ({ text, now }) => send(sessions.zun, text, now),
  'zun.history': ({ limit }) => historyOf(sessions.zun, approvals, limit),
  'zun.new': async () => ({ ok: await sessions.startOver() }),
  'turn.interrupt': ({ takeBack }) => interrupt(sessions.zun, takeBack),
})

const send = (session: Session, text: string, now?: boolean): MethodResult<'session.send'> => ({
  messageId: session.send(text, { now: now === true }),
  files: 0,
})

const interrupt = async (
  session: Session,
  takeBack?: boolean,
): Promise<MethodResult<'session.interrupt'>> => {
  const taken = await session.interrupt(takeBack === true)
  // The taken field is present just when takeBack was exactly true; otherwise the value is
  // dropped.
  return takeBack === true ? { ok: true, taken } : { ok: true }
}

const historyOf = (session: Session, approvals: ApprovalStore, limit?: number): ConversationHistory => ({
  key: session.key,
  messages: session.history(limit),
  phase: session.phase,
  held: session.held,
  background: session.backgroundTasks,
  accountId: session.accountId,
  createdFiles: [...session.createdFiles],
  approvals: approvals.pending(session.key),
  todos: session.todos,
})
