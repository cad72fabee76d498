import { execFileSync } from 'node:child_process'
import { lutimesSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'

const IDLE_DAYS = 30

/** Sets the modification time of a folder and everything in it. */
const backdate = (dir: string, time: Date): void => {
  for (const entry of readdirSync(dir, { withFileTypes: true })) {
    const file = path.join(dir, entry.name)
    if (entry.isDirectory()) backdate(file, time)
    else lutimesSync(file, time, time)
  }
  lutimesSync(dir, time, time)
}

/** Writes files by their paths in the folder. */
export const writeFiles = (dir: string, files: Record<string, string | Buffer>): void => {
  for (const [file, text] of Object.entries(files)) {
    mkdirSync(path.dirname(path.join(dir, file)), { recursive: true })
    writeFileSync(path.join(dir, file), text)
  }
}

/** Creates a real git repository in a new folder, with one pushed commit that looks a month old. */
export const idleRepository = (main: string, files: Record<string, string>) => {
  const then = new Date(Date.now() - IDLE_DAYS * 24 * 3_600_000)
  const config = ['-c', 'user.name=홍길동', '-c', 'user.email=hong@example.com', '-c', 'commit.gpgsign=false']
  const git = (dir: string, ...args: string[]) =>
    execFileSync('git', [...config, ...args], {
      cwd: dir,
      // Ignores the person's git settings, and variables that point to another repository.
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
    /** Adds a linked work tree next to the main one, on a branch with the same name. */
    addWorktree(name: string): string {
      const dir = path.join(path.dirname(main), name)
      git(main, 'worktree', 'add', '-b', name.replaceAll(' ', '-'), dir)
      return dir
    },
    /** Makes a folder and its files look as old as the commit; by default only the ".git" folder. Call it last. */
    age: (dir = path.join(main, '.git')) => backdate(dir, then),
  }
}
