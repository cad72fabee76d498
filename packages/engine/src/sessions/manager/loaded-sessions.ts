import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { idOfKey, isKeyOf, sessionKeyOf } from '@pelmoria/contract'
import type { Db, Emit } from '../../core'
import { folderExists } from '../../projects'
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

/** The conversations in memory: each is read when it is first asked for and then stays. */
export class LoadedSessions {
  private readonly loaded = new Map<string, Session>()
  /** Those of checks, which nobody opens; the closed ones are dropped when the next one begins. */
  private checks: Session[] = []
  private readonly tablesFor

  constructor(private readonly deps: LoadedSessionsDeps) {
    this.tablesFor = readTogether(deps.db, deps.sessionDeps.tables)
  }

  get all(): Session[] {
    return [...this.loaded.values()]
  }

  get withChecks(): Session[] {
    return [...this.loaded.values(), ...this.checks]
  }

  /** Only if it is in memory already. */
  present(key: string): Session | undefined {
    return this.loaded.get(key)
  }

  get(key: string): Session | undefined {
    const present = this.loaded.get(key)
    if (present) return present
    if (this.deps.stored.place(key)?.kind === 'room') return this.room(idOfKey(key))
    const session = this.read(key)
    return session && this.keep(session)
  }

  /** Reads project conversations for their views only: they are not kept in memory. */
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

  /** A project conversation works in the folder that its project has now. */
  private read(key: string): Session | undefined {
    const { stored, projectDir, sessionDeps } = this.deps
    const place = stored.place(key)
    if (place?.kind !== 'project' || place.projectId === null) return undefined
    const cwd = projectDir(place.projectId)
    return cwd === undefined ? undefined : new Session(key, 'project', cwd, sessionDeps)
  }

  keep(session: Session): Session {
    this.loaded.set(session.key, session)
    return session
  }

  /** False when it was not there any more. */
  drop(key: string): boolean {
    return this.loaded.delete(key)
  }

  /**
   * The conversation of a team's room. It moves to the wanted folder, or with null to the room's own one, as soon as it
   * has nothing to do.
   */
  room(roomId: string, wanted?: string | null): Session {
    const { zunDir, stored, sessionDeps, log } = this.deps
    const key = sessionKeyOf('room', roomId)
    const ownDir = roomFolder(zunDir, roomId)
    const dir = wanted === null ? ownDir : wanted
    const present = this.loaded.get(key)
    if (present && (dir === undefined || dir === present.cwd || !mayMove(present))) return present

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
    return this.keep(session)
  }

  /** A conversation for one question of a check, which closes it afterwards. Only the check hears of it. */
  check(cwd: string, emit: Emit): Session {
    const session = new Session(sessionKeyOf('check', randomUUID()), 'check', cwd, {
      ...this.deps.sessionDeps,
      emit,
    })
    this.checks = [...this.checks.filter(({ closed }) => !closed), session]
    return session
  }
}

/** Whether the conversation can go on elsewhere; its agent, which knows only its own folder, ends for that. */
const mayMove = (session: Session): boolean =>
  session.phase === 'idle' && session.held === 0 && (!session.hasChild || session.release())
