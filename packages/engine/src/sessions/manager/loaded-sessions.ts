import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { idOfKey, sessionKeyOf } from '@pelmoria/contract'
import type { Emit } from '../../core'
import { folderExists } from '../../projects'
import { Session } from '../session'
import type { SessionDeps } from '../session-deps'
import { roomFolder } from './room-folder'
import type { SessionManagerDeps } from './session-manager-deps'
import type { StoredSessions } from './stored-sessions'

interface LoadedSessionsDeps extends Pick<SessionManagerDeps, 'zunDir' | 'projectDir' | 'log'> {
  stored: StoredSessions
  sessionDeps: SessionDeps
}

/** The conversations in memory: each is read when it is first asked for and then stays. */
export class LoadedSessions {
  private readonly loaded = new Map<string, Session>()
  /** Those of checks, which nobody opens; the closed ones are dropped when the next one begins. */
  private checks: Session[] = []

  constructor(private readonly deps: LoadedSessionsDeps) {}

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

  /** Reads a project conversation, which works in the folder that its project has now. */
  read(key: string): Session | undefined {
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
