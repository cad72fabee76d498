/*
 * Answers the requests for project conversations and for the assistant's own one, `sessions.zun`.
 * Both sets of handlers share `sendMessage`, `interrupt` and `historyOf`, and differ in how they
 * get the session: by key, or straight from the manager. For project conversations, a change of AI
 * is kept as a pending promise per key, and a message sent meanwhile is queued behind it.
 */
import type {
  AssistantMethods,
  ConversationHistory,
  MethodParams,
  MethodResult,
  ProviderId,
  SessionMethods,
} from '@pelmoria/contract'
import { checkProviderId, GEMINI_COPY, type ProviderStatus } from '../../agents'
import type { ApprovalStore } from '../../approvals'
import type { AttachmentStore } from '../../attachments'
import type { Handlers } from '../../core'
import type { ProjectStore } from '../../projects'
import type { SessionManager } from '../manager/session-manager'
import type { Session } from '../session'
import { SESSION_TEXTS } from '../texts'
import { hasPutAside } from '../views/messages'
import { subagentTranscript } from '../views/subagents'
import { messageTags, subagentNote } from './message-tags'
import { sendMessage } from './send-message'

export interface SessionMethodDeps {
  sessions: SessionManager
  projects: ProjectStore
  approvals: ApprovalStore
  attachments: AttachmentStore
  providers: Pick<ProviderStatus, 'all' | 'blocked'>
}

export const sessionMethods = ({
  sessions,
  projects,
  approvals,
  attachments,
  providers,
}: SessionMethodDeps): Handlers<SessionMethods> => {
  const find = (key: string): Session => sessions.existing(key)
  /** Pending changes of a conversation's AI, which wait for a check of the agent program. */
  const providerChanges = new Map<string, Promise<unknown>>()

  const changeProvider = async (key: string, provider: ProviderId) => {
    const session = find(key)
    // Awaited before the session is touched, so a blocked provider leaves the earlier choice in
    // place and its reason becomes the error.
    const why = await providers.blocked(provider)
    if (why !== null) throw new Error(why)
    session.setProvider(provider)
    return { session: session.view() }
  }
  return {
    'session.list': async ({ projectId, only, limit, current }) => {
      // `only` wins over `limit`. A limit that is not an integer, such as '20', is ignored and the
      // complete list is returned.
      if (typeof only === 'string') return { sessions: sessions.lists.one(projectId, only) }
      if (Number.isInteger(limit)) return sessions.lists.shownRows(projectId, { limit, current })
      return { sessions: await sessions.lists.all(projectId) }
    },
    'session.create': ({ projectId }) => ({
      session: sessions.create(projects.find(projectId).id).view(),
    }),
    'session.send': (message) => {
      // Kept as a function so that nothing is checked, looked up or stored until a pending change
      // has succeeded. If that change is rejected, `then` skips `send` and the sender gets the
      // same error. Without a pending change it runs at once.
      const send = () =>
        sendMessage(() => find(message.key), attachments, message, {
          projects: messageTags(message),
          aiNote: subagentNote(message),
        })
      // The message is for the AI that the person has just chosen, so it waits for the change and fails with it.
      return providerChanges.get(message.key)?.then(send) ?? send()
    },
    'session.history': ({ key, ...range }) => historyOf(find(key), approvals, range),
    'session.interrupt': ({ key, takeBack }) => interrupt(find(key), takeBack),
    'session.rename': ({ key, title }) => {
      const session = find(key)
      session.rename(title)
      return { session: session.view() }
    },
    'session.setProvider': async ({ key, provider }) => {
      // Runs before the map is written, so an id refused here leaves no entry behind.
      checkProviderId(provider)
      const choice = changeProvider(key, provider)
      // Set without an `await` in between, so a message that arrives right after this request
      // already finds the change.
      providerChanges.set(key, choice)
      try {
        return await choice
      } finally {
        // A second choice for the same key replaces the entry. When the first one then ends, the
        // promises differ and the newer entry stays, so messages keep waiting for it.
        if (providerChanges.get(key) === choice) providerChanges.delete(key)
      }
    },
    'session.setModel': async ({ key, model }) => {
      const session = find(key)
      // `null` needs no look at the providers. Any other model must be in Gemini's list, and a
      // missing provider or list refuses them all.
      if (model !== null) {
        const gemini = (await providers.all()).find(({ id }) => id === 'gemini')
        if (!gemini?.models?.some(({ id }) => id === model)) throw new Error(GEMINI_COPY.noSuchModel)
      }
      session.setModel(model)
      return { session: session.view() }
    },
    'session.archive': ({ key, archived }) => {
      const session = find(key)
      if (session.kind !== 'project') throw new Error(SESSION_TEXTS.notFound)
      session.setArchived(archived === true)
      return { session: session.view() }
    },
    'session.subagent': ({ key, id }) => subagentTranscript(find(key), id),
    'session.threads': ({ key }) => ({ threads: sessions.threads(key) }),
    'session.remove': async ({ key }) => {
      await sessions.remove(key)
      return { ok: true }
    },
  }
}

/**
 * `sessions.zun` is read anew on each call, so no handler holds on to an earlier session.
 */
export const assistantMethods = ({
  sessions,
  approvals,
  attachments,
}: SessionMethodDeps): Handlers<AssistantMethods> => ({
  'zun.send': (message) => sendMessage(() => sessions.zun, attachments, message),
  'zun.history': (range) => historyOf(sessions.zun, approvals, range),
  'zun.new': async () => ({ ok: await sessions.startOver() }),
  'turn.interrupt': ({ takeBack }) => interrupt(sessions.zun, takeBack),
})

const interrupt = async (
  session: Session,
  takeBack?: boolean,
): Promise<MethodResult<'session.interrupt'>> => {
  // What was taken back is returned only to a caller that asked for it.
  const taken = await session.interrupt(takeBack === true)
  return takeBack === true ? { ok: true, taken } : { ok: true }
}

/**
 * A malformed `limit` or `before` counts as not given instead of failing the request. `putAside`
 * is left out unless it is true.
 */
const historyOf = (
  session: Session,
  approvals: ApprovalStore,
  { limit, before }: MethodParams<'zun.history'>,
): ConversationHistory => ({
  key: session.key,
  messages: session.history(
    Number.isInteger(limit) ? limit : undefined,
    typeof before === 'string' ? before : undefined,
  ),
  ...(hasPutAside(session) && { putAside: true }),
  phase: session.phase,
  held: session.held,
  background: session.backgroundTasks,
  accountId: session.accountId,
  createdFiles: [...session.createdFiles],
  approvals: approvals.pending(session.key),
  todos: session.todos,
})
