import { readFileSync, realpathSync, statSync } from 'node:fs'
import path from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { isAway, isReachable, isWithin } from '../../core'
import type { CheckProject } from '../check-definition'
import { gitOutput } from '../hygiene/git'
import { branchVersion } from './branch-version'
import { type Declared, isPlainPath, NOTHING_DECLARED, parseDeclared } from './parse-declared'

const DECLARED_FILE = '.pelmoria/automations.json'
const DECLARED_MAX_BYTES = 64 * 1024
const GIT_MS = 2000
const DEFAULT_BRANCH = 'refs/remotes/origin/HEAD'
const REF = /^[A-Za-z0-9][A-Za-z0-9._/-]{0,99}$/
const SHA = /^[0-9a-f]{40,64}$/
/**
 * An output line of `ls-tree -l` for a regular file. git pads the size with spaces. It is "BAD" for a file that a partial
 * clone has not fetched.
 */
const REGULAR = /^100(?:644|755) blob ([0-9a-f]{40,64}) +(\d+|BAD)\t/

/** Runs git; throws if it fails. */
const git = async (dir: string, ...args: string[]): Promise<string> => {
  const output = await gitOutput(args, dir, GIT_MS)
  if (output === null) throw new Error('git failed')
  return output
}

/** The `ls-tree` lines of those files that exist in the commit, by path. */
const lsTree = async (dir: string, commit: string, files: string[]): Promise<Map<string, string>> => {
  const records = (await git(dir, 'ls-tree', '-l', '-z', commit, '--', ...files)).split('\0')
  return new Map(records.map((record) => [record.slice(record.indexOf('\t') + 1), record]))
}

/** Whether `file` is a regular file inside `dir`. A link that leads out of `dir` does not count. */
const onDisk = (dir: string, file: string): boolean => {
  try {
    const real = realpathSync(path.join(dir, file))
    return isWithin(realpathSync(dir), real) && statSync(real).isFile()
  } catch {
    return false
  }
}

/**
 * Reads what projects declare. Uses the file on the repository's default branch if there is one, since the checked-out
 * files may be older; otherwise the one in the folder. Reading a project never throws.
 */
export class DeclaredReader {
  /**
   * What each project's default branch declares, by project folder. `declared` is null if the branch has no
   * `DECLARED_FILE`. The branch is read again when `key` changes.
   */
  private readonly branches = new Map<string, { key: string; declared: Declared | null }>()

  constructor(private readonly home: string) {}

  /** Reads the branches that have changed, for later calls of `readDeclared`. */
  async prepare(projects: readonly CheckProject[]): Promise<void> {
    for (const project of projects) {
      if (await isReachable(project.dir)) await this.prepareBranch(project)
      await nextTurn()
    }
  }

  /** If several projects declare the same event id, the first one keeps it. */
  readAllDeclared(projects: readonly CheckProject[]): Declared {
    const all: Declared = { events: [], steps: [] }
    for (const project of projects) {
      const { events, steps } = this.readDeclared(project)
      const own = events.filter(({ id }) => !all.events.some((earlier) => earlier.id === id))
      const ids = new Set(own.map(({ id }) => id))
      all.events.push(...own)
      all.steps.push(...steps.filter(({ after, event }) => ids.has(after) && ids.has(event)))
    }
    return all
  }

  readDeclared(project: CheckProject): Declared {
    if (isAway(project.dir)) return NOTHING_DECLARED
    return this.branches.get(project.dir)?.declared ?? this.fromWorktree(project)
  }

  private async prepareBranch(project: CheckProject): Promise<void> {
    try {
      const version = branchVersion(project.dir)
      const key = [version, project.name].join('\0')
      if (this.branches.get(project.dir)?.key === key) return
      const declared = version === null ? null : await this.readBranch(project)
      this.branches.set(project.dir, { key, declared })
    } catch {
      this.branches.delete(project.dir) // so the branch is tried again next time
    }
  }

  private async readBranch(project: CheckProject): Promise<Declared | null> {
    const { dir } = project
    // First check with a single git call whether the file exists, since nearly all projects have none.
    if (!(await lsTree(dir, DEFAULT_BRANCH, [DECLARED_FILE])).has(DECLARED_FILE)) return null
    const head = await git(dir, 'for-each-ref', '--format=%(symref:short) %(objectname)', DEFAULT_BRANCH)
    const [ref = '', commit = ''] = head.trim().split(' ')
    if (!REF.test(ref) || !SHA.test(commit)) throw new Error('the default branch has no plain name')
    const sub = (await git(dir, 'rev-parse', '--show-prefix')).replace(/\r?\n$/, '')
    if (sub !== '' && !isPlainPath(sub.slice(0, -1))) throw new Error('the folder has no plain path')
    const record = (await lsTree(dir, commit, [DECLARED_FILE])).get(DECLARED_FILE)
    if (record === undefined) return null
    const [, blob, size] = REGULAR.exec(record) ?? []
    if (!blob || Number(size) > DECLARED_MAX_BYTES) return NOTHING_DECLARED

    const json = await git(dir, 'cat-file', 'blob', blob)
    const parse = (hasFile: (file: string) => boolean) =>
      parseDeclared(json, { project, home: this.home, ref, sub, hasFile })
    // The first pass only collects the scripts, so that git looks for all of them at once.
    const scripts: string[] = []
    parse((file) => {
      scripts.push(file)
      return false
    })
    const files = scripts.length > 0 ? await lsTree(dir, commit, scripts) : new Map<string, string>()
    return parse((file) => REGULAR.test(files.get(file) ?? ''))
  }

  private fromWorktree(project: CheckProject): Declared {
    const file = path.join(project.dir, DECLARED_FILE)
    try {
      const stats = statSync(file)
      if (!stats.isFile() || stats.size > DECLARED_MAX_BYTES) return NOTHING_DECLARED
      const hasFile = (script: string) => onDisk(project.dir, script)
      return parseDeclared(readFileSync(file, 'utf8'), {
        project,
        home: this.home,
        ref: null,
        sub: '',
        hasFile,
      })
    } catch {
      return NOTHING_DECLARED
    }
  }
}
