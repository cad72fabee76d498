import { execFileSync } from 'node:child_process'
import { readFileSync, realpathSync, statSync } from 'node:fs'
import path from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { isAway, isReachable, isWithin } from '../../core'
import type { CheckProject } from '../check-definition'
import { branchVersion } from './branch-version'
import { type Declared, isPlainPath, NOTHING_DECLARED, parseDeclared } from './parse-declared'

const DECLARED_FILE = '.pelmoria/automations.json'
const DECLARED_MAX_BYTES = 64 * 1024
const DEFAULT_BRANCH = 'refs/remotes/origin/HEAD'
const REF = /^[A-Za-z0-9][A-Za-z0-9._/-]{0,99}$/
const SHA = /^[0-9a-f]{40,64}$/
/** A record of `ls-tree -l` for a regular file; git pads the size with blanks. */
const REGULAR = /^100(?:644|755) blob ([0-9a-f]{40,64}) +(\d+)\t/

/** Throws for every failure. */
const git = (dir: string, ...args: string[]): string => {
  const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith('GIT_')))
  return execFileSync('git', ['-C', dir, ...args], {
    env: { ...env, GIT_OPTIONAL_LOCKS: '0', GIT_TERMINAL_PROMPT: '0' },
    stdio: ['ignore', 'pipe', 'ignore'],
    encoding: 'utf8',
    maxBuffer: 256 * 1024,
    timeout: 2_000,
    windowsHide: true,
  })
}

const lsTree = (dir: string, commit: string, file: string): string | undefined =>
  git(dir, 'ls-tree', '-l', '-z', commit, '--', file)
    .split('\0')
    .find((record) => record.endsWith(`\t${file}`))

const onDisk = (dir: string, file: string): boolean => {
  try {
    const real = realpathSync(path.join(dir, file))
    return isWithin(realpathSync(dir), real) && statSync(real).isFile()
  } catch {
    return false
  }
}

/**
 * Reads what projects declare: from the default branch where there is one, since a checkout may lag behind, else from
 * the folder. It never throws.
 */
export class DeclaredReader {
  /** By project folder. Null: the branch has no such file. */
  private readonly branchCache = new Map<string, { key: string; declared: Declared | null }>()

  constructor(private readonly home: string) {}

  /** Reads the branches that have changed, one at a time, so that the next reading of all need not start git. */
  async prepare(projects: readonly CheckProject[]): Promise<void> {
    for (const project of projects) {
      if (await isReachable(project.dir)) this.fromBranch(project)
      await nextTurn()
    }
  }

  /** An event's id belongs to the first project that declares it. */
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
    return this.fromBranch(project) ?? this.fromWorktree(project)
  }

  private fromBranch(project: CheckProject): Declared | null {
    try {
      const version = branchVersion(project.dir)
      if (version === null) return null
      const key = [version, project.name].join('\0')
      const cached = this.branchCache.get(project.dir)
      if (cached?.key === key) return cached.declared
      // Nearly all projects declare nothing, and each call of git holds up the engine.
      const has = lsTree(project.dir, DEFAULT_BRANCH, DECLARED_FILE) !== undefined
      const declared = has ? this.readBranch(project) : null
      this.branchCache.set(project.dir, { key, declared })
      return declared
    } catch {
      return null // not cached, so the branch is tried again next time
    }
  }

  private readBranch(project: CheckProject): Declared | null {
    const { dir } = project
    const head = git(dir, 'for-each-ref', '--format=%(symref:short) %(objectname)', DEFAULT_BRANCH)
    const [ref = '', commit = ''] = head.trim().split(' ')
    if (!REF.test(ref) || !SHA.test(commit)) throw new Error('the default branch has no plain name')
    const sub = git(dir, 'rev-parse', '--show-prefix').replace(/\r?\n$/, '')
    if (sub !== '' && !isPlainPath(sub.slice(0, -1))) throw new Error('the folder has no plain path')
    const record = lsTree(dir, commit, DECLARED_FILE)
    if (record === undefined) return null
    const [, blob, size] = REGULAR.exec(record) ?? []
    if (!blob || Number(size) > DECLARED_MAX_BYTES) return NOTHING_DECLARED

    const asked = new Map<string, boolean>()
    const hasFile = (file: string): boolean => {
      const found = asked.get(file) ?? REGULAR.test(lsTree(dir, commit, file) ?? '')
      asked.set(file, found)
      return found
    }
    return parseDeclared(git(dir, 'cat-file', 'blob', blob), { project, home: this.home, ref, sub, hasFile })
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
