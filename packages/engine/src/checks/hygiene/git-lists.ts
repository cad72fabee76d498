import { gitOutput, STATUS } from './git'

export interface Worktree {
  path: string
  head: string | null
  /** The full name such as "refs/heads/x"; null for a detached HEAD. */
  branch: string | null
  main: boolean
  locked: boolean
  prunable: boolean
}

/** Paths of folders end with "/". */
interface StatusLists {
  changed: number
  untracked: string[]
  ignored: string[]
}

const parseWorktrees = (output: string): Worktree[] =>
  output
    .split(/^(?=worktree )/m)
    .filter((entry) => entry.startsWith('worktree '))
    .map((entry, index) => {
      const lines = entry.split('\n')
      const fieldNamed = (key: string) =>
        lines.find((line) => line === key || line.startsWith(`${key} `))?.slice(key.length + 1) ?? null
      return {
        path: fieldNamed('worktree') ?? '',
        head: fieldNamed('HEAD'),
        branch: fieldNamed('branch'),
        main: index === 0, // git lists the main work tree first
        locked: fieldNamed('locked') !== null,
        prunable: fieldNamed('prunable') !== null,
      }
    })

const parseStatus = (output: string): StatusLists => {
  const lists: StatusLists = { changed: 0, untracked: [], ignored: [] }
  const items = output.split('\0').values()
  for (const item of items) {
    if (item.startsWith('??')) lists.untracked.push(item.slice(3))
    else if (item.startsWith('!!')) lists.ignored.push(item.slice(3))
    else if (item) {
      lists.changed++
      if (/^[RC]/.test(item)) items.next() // the old path of a renamed file
    }
  }
  return lists
}

/** The main work tree comes first. Returns null outside a repository. */
export const worktrees = async (dir: string): Promise<[Worktree, ...Worktree[]] | null> => {
  const [main, ...linked] = parseWorktrees((await gitOutput(['worktree', 'list', '--porcelain'], dir)) ?? '')
  return main ? [main, ...linked] : null
}

const readStatus = async (root: string, ...options: string[]): Promise<StatusLists | null> => {
  const output = await gitOutput([...STATUS, '--porcelain', '-z', ...options], root)
  return output === null ? null : parseStatus(output)
}

/** The number of changed files, and every untracked file, even those in untracked folders. */
export const status = (root: string) => readStatus(root, '--untracked-files=all')

/** Also lists ignored files. An untracked or ignored folder is one entry. */
export const ignoredStatus = (root: string) =>
  readStatus(root, '--ignored=matching', '--untracked-files=normal')
