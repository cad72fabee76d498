import { existsSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { GraphState } from '@pelmoria/contract'
import { type Clock, whenReachable } from '../core'
import { lastLine } from './programs'
import type { UpkeepDeps } from './upkeep-deps'

const OUT = 'graphify-out'
/**
 * A folder without code never gets a graph, although a build is requested after every turn. So failures are retried
 * rarely.
 */
const RETRY_MS = 6 * 3600_000
const graphOf = (folder: string): string => path.join(folder, OUT, 'graph.json')
/** A file that marks the graph as outdated. Tools that change the project's files create it. */
const markOf = (folder: string): string => path.join(folder, OUT, '.needs_update')
const markedAt = (folder: string) => statSync(markOf(folder), { throwIfNoEntry: false })?.mtimeMs

export interface ProjectFolder {
  id: string
  dir: string
}

interface GraphDeps extends UpkeepDeps {
  clock: Clock
  mayBuild(): boolean
}

/** The knowledge graphs of the projects, stored in the projects' own folders. */
export class ProjectGraphs {
  /** Ids of the projects whose graph is being built. */
  readonly building = new Set<string>()
  /** The last failed build of each folder: its time, and the time of the "outdated" mark at its start. */
  private readonly failedBuilds = new Map<string, { at: number; marked: number | undefined }>()

  constructor(private readonly deps: GraphDeps) {}

  refreshGraphs(projects: readonly ProjectFolder[]): void {
    for (const { id, dir } of projects) {
      whenReachable(dir, () => {
        const outdated = !existsSync(graphOf(dir)) || existsSync(markOf(dir))
        if (outdated && !this.failedRecently(dir)) this.buildGraph(id, dir)
      })
    }
  }

  /** Builds in the background. Progress and result show in `graphState`. */
  buildGraph(projectId: string, folder: string): void {
    if (!this.deps.mayBuild() || this.building.has(projectId) || !existsSync(folder)) return
    const child = childWithGraph(folder)
    if (child) {
      this.deps.log('graphify.build.skip', { projectId, dir: folder, reason: 'umbrella', child })
      return
    }
    this.building.add(projectId)
    this.deps.log('graphify.build.start', { projectId, dir: folder })
    this.deps.changed()
    this.build(projectId, folder).catch(() => {}) // The engine has stopped, or the folder cannot be written.
  }

  graphState(projectId: string, folder: string): GraphState {
    if (this.building.has(projectId)) return { projectId, state: 'building', updatedAt: null }
    const graph = statSync(graphOf(folder), { throwIfNoEntry: false })
    if (!graph) return { projectId, state: 'none', updatedAt: null }
    return { projectId, state: existsSync(markOf(folder)) ? 'stale' : 'fresh', updatedAt: graph.mtimeMs }
  }

  /** Whether the last build failed recently and the graph has not been marked as outdated again since. */
  private failedRecently(folder: string): boolean {
    const last = this.failedBuilds.get(folder)
    if (!last || last.marked !== markedAt(folder)) return false
    return this.deps.clock.now() - last.at < RETRY_MS
  }

  private async build(projectId: string, folder: string): Promise<void> {
    const { programs, log, changed } = this.deps
    const out = path.join(folder, OUT)
    const first = !existsSync(out)
    const marked = markedAt(folder)
    try {
      const { code, stderr } = await programs.run('graphify', ['update', folder], { cwd: folder })
      const built = code === 0
      // If the program is missing, do not count this as a failure: it may be installed at any time.
      if (code === null || (built && existsSync(graphOf(folder)))) this.failedBuilds.delete(folder)
      else this.failedBuilds.set(folder, { at: this.deps.clock.now(), marked })
      if (built && first && existsSync(out)) writeFileSync(path.join(out, '.gitignore'), '*\n')
      // Remove the "outdated" mark only after the build, which may be interrupted. Keep it if it was renewed meanwhile.
      if (built && markedAt(folder) === marked) rmSync(markOf(folder), { force: true })
      log('graphify.build.end', { projectId, code, error: built ? undefined : lastLine(stderr) })
    } finally {
      this.building.delete(projectId)
      changed()
    }
  }
}

/** A sub-folder with a graph of its own. If there is one, the folder is only a collection of projects. */
const childWithGraph = (folder: string): string | undefined => {
  try {
    return readdirSync(folder).find((name) => name !== OUT && existsSync(graphOf(path.join(folder, name))))
  } catch {
    return undefined // The build reports why the folder cannot be read.
  }
}
