import { setImmediate as laterTask } from 'node:timers/promises'
import {
  type LeftOut,
  type ListedSession,
  type ListRange,
  neededForList,
  type SessionView,
} from '@pelmoria/contract'
import { SESSION_TEXTS } from '../texts'
import { listedSession } from '../views/listed'
import type { SessionSummary } from '../views/summary'
import type { LoadedSessions } from './loaded-sessions'
import type { StoredSessions } from './stored-sessions'

/** How many views are built before other work gets its turn. */
const VIEWS_AT_ONCE = 500

/** The views for lists of conversations, loaded or not. A project may have thousands. */
export class SessionLists {
  constructor(
    private readonly stored: StoredSessions,
    private readonly loaded: LoadedSessions,
  ) {}

  /** All conversations of a project, the most recently used first. */
  async all(projectId: string): Promise<SessionView[]> {
    const keys = this.stored.ofProject(projectId)
    const views: SessionView[] = []
    for (let from = 0; from < keys.length; from += VIEWS_AT_ONCE) {
      if (from > 0) await laterTask()
      views.push(...this.views(keys.slice(from, from + VIEWS_AT_ONCE)))
    }
    return views
  }

  /** The rows that the page shows of a project's list, and counts of the others. */
  shownRows(projectId: string, range: ListRange): { sessions: SessionView[]; rest?: LeftOut } {
    const all = this.stored.rowsOfProject(projectId).map((row): ListedSession => {
      const present = this.loaded.peek(row.key)
      return present ? listedSession(present) : row
    })
    const { needed, hidden, archived } = neededForList(all, range)
    const sessions = this.views(needed.map(({ key }) => key))
    return needed.length === all.length ? { sessions } : { sessions, rest: { hidden, archived } }
  }

  /** A list with this conversation, or an empty one if it does not belong to the project. */
  one(projectId: string, key: string): SessionView[] {
    return this.views([key]).filter((session) => session.projectId === projectId)
  }

  /** Like `all`, but cheap enough to be called twice a second for thousands of conversations. */
  summaries(projectId: string): SessionSummary[] {
    return this.stored.rowsOfProject(projectId).map((row) => {
      const present = this.loaded.peek(row.key)
      const { key, title, updatedAt } = present ?? row
      return {
        key,
        title: title ?? SESSION_TEXTS.untitled,
        updatedAt,
        phase: present?.phase ?? 'idle',
        lastTurnFailed: present?.lastTurnFailed() ?? row.lastTurnFailed,
        runningTool: present?.tool ?? null,
      }
    })
  }

  /** The views of these conversations. Skips keys that belong to no existing project. */
  views(keys: readonly string[]): SessionView[] {
    const read = this.loaded.readForViews(keys.filter((key) => !this.loaded.peek(key)))
    const unloaded = new Map(read.map((session) => [session.key, session]))
    return keys.flatMap((key) => {
      const present = this.loaded.peek(key)
      if (present) return present.view()
      const session = unloaded.get(key)
      if (!session) return []
      // These fields are only known while a conversation is loaded.
      const { asking, background, contextTokens, ...view } = session.view()
      return view
    })
  }
}
