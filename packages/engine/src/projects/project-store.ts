import { randomUUID } from 'node:crypto'
import { realpathSync, statSync } from 'node:fs'
import path from 'node:path'
import type { Project } from '@pelmoria/contract'
import { type Clock, type Db, isAway, Settings } from '../core'
import { folderIdentity } from '../folder-boards'
import { PROJECT_COPY } from './texts'

interface ProjectRow {
  id: string
  name: string
  dir: string
  created_at: number
  starred: number
  urgent: number
}

/** Also false while the folder's drive does not respond, since reading it would block the engine. */
export const folderExists = (dir: string): boolean => {
  try {
    return !isAway(dir) && statSync(dir).isDirectory()
  } catch {
    return false // For any error, the folder cannot be used now.
  }
}

/**
 * Identifies a folder wherever it is moved on its drive. Leaves out the drive's number, which can change after a
 * restart.
 */
const markOf = (dir: string): string | undefined => /:(\d+:[1-9]\d*)$/.exec(folderIdentity(dir) ?? '')?.[1]
const markKey = (id: string) => `project_folder.${id}`

// macOS stores Korean names in decomposed form.
const nameOf = (dir: string): string => path.basename(dir).normalize('NFC')

/** The folders of a path, the last one first. The path may come from a PC with another operating system. */
const foldersOf = (dir: string): string[] => dir.normalize('NFC').split(/[\\/]/).reverse()

/**
 * Finds the moved project whose old folder had the same name. If there are several, the names of the parent folders
 * decide.
 */
const findByFolderName = (projects: Project[], dir: string): Project | undefined => {
  const folders = foldersOf(dir)
  let candidates = projects
  for (let depth = 0; depth < folders.length; depth++) {
    const closer = candidates.filter((project) => foldersOf(project.dir)[depth] === folders[depth])
    if (closer.length === 0) return depth > 0 && candidates.length === 1 ? candidates[0] : undefined
    candidates = closer
  }
  return candidates[0]
}

/** The folders of this PC that the person opened as projects. */
export class ProjectStore {
  private readonly statements
  private readonly settings: Settings
  /**
   * The suffix of all folder marks that this PC stores; see `storeFolderMark`. It identifies the database file, so it
   * changes when the data is copied to a new PC.
   */
  private readonly pcSuffix: string

  constructor(
    db: Db,
    private readonly clock: Clock,
  ) {
    this.settings = new Settings(db)
    this.pcSuffix = `@${markOf(db.name) ?? ''}`
    this.statements = {
      list: db.prepare<[], ProjectRow>('SELECT * FROM projects ORDER BY created_at, rowid'),
      get: db.prepare<[string], ProjectRow>('SELECT * FROM projects WHERE id = ?'),
      pmSeat: db.prepare<[string]>('SELECT 1 FROM projects WHERE pm_session_key = ?'),
      insert: db.prepare<[string, string, string, number]>(
        'INSERT INTO projects (id, name, dir, created_at) VALUES (?, ?, ?, ?)',
      ),
      star: db.prepare<[number, string]>('UPDATE projects SET starred = ? WHERE id = ?'),
      urgent: db.prepare<[number, string]>('UPDATE projects SET urgent = ? WHERE id = ?'),
      move: db.prepare<[string, string, string]>('UPDATE projects SET dir = ?, name = ? WHERE id = ?'),
      remove: db.prepare<[string]>('DELETE FROM projects WHERE id = ?'),
    }
  }

  list(): Project[] {
    return this.statements.list.all().map(toProject)
  }

  get(id: string): Project | undefined {
    const row = this.statements.get.get(id)
    return row && toProject(row)
  }

  /** As `get`, but throws when there is no such project. */
  find(id: string): Project {
    const project = this.get(id)
    if (!project) throw new Error(PROJECT_COPY.notFound)
    return project
  }

  /** Whether the conversation manages one of the projects. */
  isPmSeat(sessionKey: string): boolean {
    return this.statements.pmSeat.get(sessionKey) !== undefined
  }

  /**
   * Registers the folder under its real path, so that it cannot be added twice through a link. A known project gets the
   * new path instead if its folder was moved or renamed, or if its data came from another PC.
   */
  add(dir: string, name?: string): Project {
    if (!folderExists(dir)) throw new Error(PROJECT_COPY.notAFolder)
    const real = realpathSync(path.resolve(dir))
    const known = this.list()
    if (known.some((project) => leadsTo(project.dir, real))) throw new Error(PROJECT_COPY.duplicate)
    const lost = known.filter((project) => !folderExists(project.dir))
    const storedMark = ({ id }: Project) => this.settings.get(markKey(id))
    const mark = this.markWithPc(real)
    const hasIdentity = mark !== this.pcSuffix
    const lacksMarkOfThisPc = (project: Project) => !storedMark(project)?.endsWith(this.pcSuffix)
    // A moved project is recognised by its folder's mark, or by the folder's name if this PC has stored no mark for it.
    const moved =
      lost.find((project) => hasIdentity && storedMark(project) === mark) ??
      findByFolderName(lost.filter(lacksMarkOfThisPc), real)
    if (moved) {
      const newName = moved.name === nameOf(moved.dir) ? nameOf(real) : moved.name
      this.statements.move.run(real, name?.trim() || newName, moved.id)
      this.storeFolderMark({ id: moved.id, dir: real })
      return this.find(moved.id)
    }
    const project: Project = {
      id: randomUUID(),
      name: name?.trim() || nameOf(real),
      dir: real,
      createdAt: this.clock.now(),
      starred: false,
      urgent: false,
    }
    this.statements.insert.run(project.id, project.name, project.dir, project.createdAt)
    this.storeFolderMark(project)
    return project
  }

  /** Stores the identity of the project's folder, to recognise it after a move. The folder must be reachable. */
  storeFolderMark({ id, dir }: Pick<Project, 'id' | 'dir'>): void {
    const mark = this.markWithPc(dir)
    if (this.settings.get(markKey(id)) === mark) return
    try {
      this.settings.set(markKey(id), mark)
    } catch {
      // The disk may be full. The next listing of the projects stores the mark.
    }
  }

  /** Identifies a folder and, by the suffix, this PC. */
  private markWithPc(dir: string): string {
    return `${markOf(dir) ?? ''}${this.pcSuffix}`
  }

  setStarred(id: string, on: boolean): void {
    this.statements.star.run(Number(on), id)
  }

  setUrgent(id: string, on: boolean): void {
    this.statements.urgent.run(Number(on), id)
  }

  /** Removes only the entry; conversations and folder stay as they are. */
  remove(id: string): void {
    this.statements.remove.run(id)
    this.settings.delete(markKey(id))
  }
}

const toProject = (row: ProjectRow): Project => ({
  id: row.id,
  name: row.name,
  dir: row.dir,
  createdAt: row.created_at,
  starred: row.starred === 1,
  urgent: row.urgent === 1,
})

/**
 * Whether the project's folder `dir` is the folder `real`. Compares real paths, since `dir` may have become a link.
 * `path.relative` ignores case on Windows.
 */
const leadsTo = (dir: string, real: string): boolean =>
  folderExists(dir) && path.relative(realpathSync(dir), real) === ''
