import { execFileSync } from 'node:child_process'
import { lutimesSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'

const IDLE_DAYS = 30

/** Makes a folder and all in it look unchanged since that time. */
const backdate = (dir: string, time: Date): void => {
  for (const entry of readdirSync(dir, { withFileTypes: true })) {
    const file = path.join(dir, entry.name)
    if (entry.isDirectory()) backdate(file, time)
    else lutimesSync(file, time, time)
  }
  lutimesSync(dir, time, time)
}

/** Writes files, by their paths in the folder. */
export const writeFiles = (dir: string, files: Record<string, string | Buffer>): void => {
  for (const [file, text] of Object.entries(files)) {
    mkdirSync(path.dirname(path.join(dir, file)), { recursive: true })
    writeFileSync(path.join(dir, file), text)
  }
}

/** A real git repository in a new folder, with one pushed commit, in which everything happened a month ago. */
export const idleRepository = (main: string, files: Record<string, string>) => {
  const then = new Date(Date.now() - IDLE_DAYS * 24 * 3_600_000)
  const config = ['-c', 'user.name=홍길동', '-c', 'user.email=hong@example.com', '-c', 'commit.gpgsign=false']
  const git = (dir: string, ...args: string[]) =>
    execFileSync('git', [...config, ...args], {
      cwd: dir,
      // None of the person's settings, and no variable that names another repository.
      env: { PATH: process.env.PATH, GIT_CONFIG_NOSYSTEM: '1', GIT_COMMITTER_DATE: then.toISOString() },
      stdio: 'pipe',
      encoding: 'utf8',
    })
  writeFiles(main, files)
  git(main, 'init', '--initial-branch=main')
  git(main, 'add', '.')
  git(main, 'commit', '-m', 'Begin')
  git(main, 'update-ref', 'refs/remotes/origin/main', 'HEAD')
  return {
    git,
    /** Adds a linked work tree beside the main one, on a branch of its name. */
    addWorktree(name: string): string {
      const dir = path.join(path.dirname(main), name)
      git(main, 'worktree', 'add', '-b', name.replaceAll(' ', '-'), dir)
      return dir
    },
    /** To be called last: hides that the files are new. */
    age: (dir = path.join(main, '.git')) => backdate(dir, then),
  }
}
