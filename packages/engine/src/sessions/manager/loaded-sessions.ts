import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { idOfKey, isKeyOf, sessionKeyOf } from '@pelmoria/contract'
import type { Db, Emit } from '../../core'
import { folderExists } from '../../projects'
import { release } from '../child/idle-close'
import { Session } from '../session'
import type { SessionDeps } from '../session-deps'
import { readTogether } from '../tables/read-together'
import { roomFolder } from './room-folder'
import type { SessionManagerDeps } from './session-manager-deps'
import type { StoredSessions } from './stored-sessions'

interface LoadedSessionsDeps extends Pick<SessionManagerDeps, 'zunDir' | 'projectDir' | 'log'> {
  db: Db
  stored: StoredSessions
  sessionDeps: SessionDeps
}

/** The conversations in memory. Each is loaded on first access and then stays. */
export class LoadedSessions {
  private readonly loaded = new Map<string, Session>()
  /** The conversations of checks, which are never opened. Closed ones are dropped when the next one is created. */
  private checks: Session[] = []
  private readonly tablesFor

  constructor(private readonly deps: LoadedSessionsDeps) {
    this.tablesFor = readTogether(deps.db, deps.sessionDeps.tables)
  }

  get all(): Session[] {
    return [...this.loaded.values()]
  }

  /** All loaded conversations, including those of checks. */
  get withChecks(): Session[] {
    return [...this.loaded.values(), ...this.checks]
  }

  /** Returns the conversation only if it is in memory already. */
  peek(key: string): Session | undefined {
    return this.loaded.get(key)
  }

  get(key: string): Session | undefined {
    const present = this.loaded.get(key)
    if (present) return present
    if (this.deps.stored.place(key)?.kind === 'room') return this.room(idOfKey(key))
    const session = this.read(key)
    return session && this.add(session)
  }

  /** Reads project conversations only to make their views. They are not kept in memory. */
  readForViews(keys: readonly string[]): Session[] {
    if (keys.length === 0) return []
    const tables = this.tablesFor(keys)
    const sessionDeps = { ...this.deps.sessionDeps, tables }
    const folders = new Map<string | null, string | undefined>()
    const folderOf = (projectId: string | null) => {
      if (projectId !== null && !folders.has(projectId))
        folders.set(projectId, this.deps.projectDir(projectId))
      return folders.get(projectId)
    }
    return keys.flatMap((key) => {
      const row = isKeyOf('project', key) ? tables.sessions.get(key) : null
      const cwd = row ? folderOf(row.project_id) : undefined
      return cwd === undefined ? [] : new Session(key, 'project', cwd, sessionDeps)
    })
  }

  /** Loads a project conversation, which works in the current folder of its project. */
  private read(key: string): Session | undefined {
    const { stored, projectDir, sessionDeps } = this.deps
    const place = stored.place(key)
    if (place?.kind !== 'project' || place.projectId === null) return undefined
    const cwd = projectDir(place.projectId)
    return cwd === undefined ? undefined : new Session(key, 'project', cwd, sessionDeps)
  }

  add(session: Session): Session {
    this.loaded.set(session.key, session)
    return session
  }

  /** Removes the conversation from memory. Returns whether it was loaded. */
  drop(key: string): boolean {
    return this.loaded.delete(key)
  }

  /**
   * The conversation of a team's room. `wanted` is the folder to work in: null for the room's own one, undefined to stay
   * in the present one. A busy conversation moves there on a later call.
   */
  room(roomId: string, wanted?: string | null): Session {
    const { zunDir, stored, sessionDeps, log } = this.deps
    const key = sessionKeyOf('room', roomId)
    const ownDir = roomFolder(zunDir, roomId)
    const dir = wanted === null ? ownDir : wanted
    const present = this.loaded.get(key)
    if (present && (dir === undefined || dir === present.cwd || !releaseForMove(present))) return present

    const before = stored.place(key)?.cwd
    const cwd = [dir ?? before ?? ownDir].find(folderExists) ?? ownDir
    if (cwd === ownDir) mkdirSync(ownDir, { recursive: true })
    if (before !== undefined && before !== cwd) {
      stored.move(key, cwd)
      log('room.folder', key, { cwd })
    }
    void present?.close()
    const session = new Session(key, 'room', cwd, sessionDeps)
    session.checkout = cwd !== ownDir
    return this.add(session)
  }

  /**
   * A conversation in which a check asks one question. The check closes it afterwards, and only the check gets its
   * events.
   */
  createCheckSession(cwd: string, emit: Emit): Session {
    const session = new Session(sessionKeyOf('check', randomUUID()), 'check', cwd, {
      ...this.deps.sessionDeps,
      emit,
    })
    this.checks = [...this.checks.filter(({ closed }) => !closed), session]
    return session
  }
}

/** Whether the conversation can move to another folder now. Closes its idle child, which is bound to the old folder. */
const releaseForMove = (session: Session): boolean =>
  session.phase === 'idle' && session.held === 0 && (!session.hasChild || release(session))
