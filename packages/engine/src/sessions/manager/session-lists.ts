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

/** So many views are made without a pause. */
const VIEWS_AT_ONCE = 500

/** What lists tell of conversations, whether they are loaded or not. A project may have thousands. */
export class SessionLists {
  constructor(
    private readonly stored: StoredSessions,
    private readonly loaded: LoadedSessions,
  ) {}

  /** All conversations of a project, the latest used first. */
  async all(projectId: string): Promise<SessionView[]> {
    const keys = this.stored.ofProject(projectId)
    const views: SessionView[] = []
    for (let from = 0; from < keys.length; from += VIEWS_AT_ONCE) {
      if (from > 0) await laterTask()
      views.push(...this.views(keys.slice(from, from + VIEWS_AT_ONCE)))
    }
    return views
  }

  /** What it takes to draw a project's list. */
  drawn(projectId: string, range: ListRange): { sessions: SessionView[]; rest?: LeftOut } {
    const all = this.stored.rowsOfProject(projectId).map((row): ListedSession => {
      const present = this.loaded.present(row.key)
      return present ? listedSession(present) : row
    })
    const { needed, hidden, archived } = neededForList(all, range)
    const sessions = this.views(needed.map(({ key }) => key))
    return needed.length === all.length ? { sessions } : { sessions, rest: { hidden, archived } }
  }

  /** One conversation, if it is the project's. */
  one(projectId: string, key: string): SessionView[] {
    return this.views([key]).filter((session) => session.projectId === projectId)
  }

  /** As `all`, but cheap enough to be asked twice a second with thousands of conversations. */
  summaries(projectId: string): SessionSummary[] {
    return this.stored.rowsOfProject(projectId).map((row) => {
      const present = this.loaded.present(row.key)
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

  /** Leaves out those that are no project's conversations any more. */
  views(keys: readonly string[]): SessionView[] {
    const read = this.loaded.readForViews(keys.filter((key) => !this.loaded.present(key)))
    const atRest = new Map(read.map((session) => [session.key, session]))
    return keys.flatMap((key) => {
      const present = this.loaded.present(key)
      if (present) return present.view()
      const session = atRest.get(key)
      if (!session) return []
      // Left out is what only a loaded conversation knows.
      const { asking, background, contextTokens, ...view } = session.view()
      return view
    })
  }
}
