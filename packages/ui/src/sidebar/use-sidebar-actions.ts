import {
  type DesktopShell,
  type EngineClient,
  isBusy,
  type ProjectView,
  type SessionView,
} from '@pelmoria/contract'
import { type Dispatch, type SetStateAction, useEffect, useRef, useState } from 'react'
import type { Question } from '../kit'
import { hideFromTeam } from '../office'
import type { Route } from '../routes/route'
import { UI } from '../texts'
import type { ConversationStore } from './conversation-store'
import type { Quadrant } from './quadrants'
import { SIDEBAR_COPY } from './texts'

type Options = {
  client: EngineClient
  shell?: DesktopShell
  route: Route
  onRoute: Dispatch<SetStateAction<Route>>
  conversations: ConversationStore
}

export type SidebarActions = ReturnType<typeof useSidebarActions>

/**
 * The actions of the sidebar. `problem` reports their failures, except those of `hide`; an action that cannot be undone
 * asks first.
 */
export const useSidebarActions = ({ client, shell, route, onRoute, conversations }: Options) => {
  const [problem, setProblem] = useState<string | null>(null)
  const [question, setQuestion] = useState<Question | null>(null)
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set())
  const [revealed, setRevealed] = useState<string>()

  // A new client means that the connection is back. The problems that its loss caused are over.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the client is that sign
  useEffect(() => setProblem(null), [client])

  const attempt = (work: () => Promise<unknown>) => {
    setProblem(null)
    work().catch((error: Error) => setProblem(error.message))
  }

  const unfold = async (projectId: string) => {
    setOpen((now) => new Set(now).add(projectId))
    await conversations.openProject(projectId)
  }

  const reveal = (projectId: string) => {
    setRevealed(projectId)
    return unfold(projectId)
  }

  // Creating a conversation on another PC can take seconds. A second press is ignored, and a person who has gone
  // elsewhere stays there.
  const creating = useRef(new Set<string>())
  const currentRoute = useRef(route)
  useEffect(() => {
    currentRoute.current = route
  }, [route])

  const create = async (projectId: string) => {
    if (creating.current.has(projectId)) return
    creating.current.add(projectId)
    const from = currentRoute.current
    const { session } = await client
      .call('session.create', { projectId })
      .finally(() => creating.current.delete(projectId))
    if (currentRoute.current === from) onRoute({ kind: 'session', key: session.key, projectId })
    await reveal(projectId)
  }

  const addFolder = async ({ pickFolder }: DesktopShell) => {
    const dir = await pickFolder()
    if (!dir) return
    const { project } = await client.call('project.add', { dir })
    await create(project.id)
  }

  const leaveIf = (gone: (route: Route<'session' | 'subagent'>) => boolean) =>
    onRoute((now) => ('key' in now && gone(now) ? { kind: 'zun' } : now))

  return {
    problem,
    question,
    open,
    /**
     * The project last opened other than by a click on its own row. Shown even if its quadrant of the priority list is
     * folded.
     */
    revealed,
    closeQuestion: () => setQuestion(null),

    toggle: (projectId: string) => {
      if (!open.has(projectId)) return attempt(() => unfold(projectId))
      setOpen((now) => new Set([...now].filter((id) => id !== projectId)))
      conversations.closeProject(projectId)
    },

    reveal: (projectId: string) => attempt(() => reveal(projectId)),

    /** Absent where no folder can be chosen. */
    addFolder: shell && (() => attempt(() => addFolder(shell))),
    addImported: (project: ProjectView) => attempt(() => create(project.id)),
    createSession: (projectId: string) => attempt(() => create(projectId)),

    star: ({ id, starred }: ProjectView) =>
      attempt(() => client.call('project.star', { projectId: id, starred: !starred })),

    hide: (projectId: string, hidden: boolean) => hideFromTeam(client, projectId, hidden),

    place: ({ id, starred = false, urgent = false }: ProjectView, to: Quadrant) =>
      attempt(async () => {
        if (starred !== to.starred) await client.call('project.star', { projectId: id, starred: to.starred })
        if (urgent !== to.urgent) await client.call('project.urgent', { projectId: id, urgent: to.urgent })
      }),

    /** Makes a conversation the project's manager; null leaves the project without one. Only at the PC itself. */
    setPm:
      shell &&
      ((projectId: string, sessionKey: string | null) =>
        attempt(() => client.call('project.setPm', { projectId, sessionKey }))),

    /** Asks the person whether to remove the project. Only at the PC itself. */
    closeProject:
      shell &&
      (({ id, name }: ProjectView) =>
        attempt(async () => {
          // The store has a project's conversations only once the project was unfolded.
          const { sessions, rest } = await client.call('session.list', { projectId: id, limit: 1 })
          setQuestion({
            text: UI.removeProjectConfirm(name, sessions.length > 0 || rest !== undefined),
            answer: UI.removeProject,
            run: () =>
              attempt(async () => {
                await client.call('project.remove', { id })
                leaveIf(({ projectId }) => projectId === id)
              }),
          })
        })),

    removeSession: (session: SessionView) =>
      setQuestion({
        text: UI.removeSessionConfirm(session.title, isBusy(session)),
        answer: SIDEBAR_COPY.remove,
        run: () =>
          attempt(async () => {
            await client.call('session.remove', { key: session.key })
            leaveIf(({ key }) => key === session.key)
          }),
      }),
  }
}
