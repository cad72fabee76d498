import { existsSync } from 'node:fs'
import path from 'node:path'
import type { PcPaths } from './pc-paths'

// Files that say what git and the agent programs run without asking. Who writes them can switch the check off.

const FOLDERS = ['.git', '.claude', '.codex', '.gemini', '.agents']
const FILES = ['.mcp.json', '.claude.json', '.gitconfig']
/** Each may be a link to a file of an innocent name. */
const LINKABLE = [
  ...FOLDERS,
  ...FILES,
  ...['.git/config', '.git/hooks', '.claude/settings.json', '.claude/settings.local.json'],
  ...['.codex/config.toml', '.gemini/settings.json'],
]

/** Claude keeps its working trees in the project's settings folder, and its notes and plans in the person's. */
const WORKING_TREE = /(?:^|\/)\.claude\/worktrees\/[^/]+(?=\/|$)/g
const OWN_NOTES = /\/\.claude\/(?:projects|plans)(?=\/)/

/** The path as a file system reads it that ignores case, and on Windows streams and points at the end of a name. */
const plainPath = (file: string): string =>
  file
    .normalize('NFKC')
    .toLowerCase()
    .split(/[/\\]/)
    .map((name) => name.replace(/:.*/s, '').replace(/(?<![. ])[. ]+$/, ''))
    .join('/')

/** git takes any folder with a file "HEAD" and a few others for a repository, and obeys the "config" in it. */
const makesRepository = (file: string): boolean => {
  const name = path.basename(file).toLowerCase()
  if (name === 'head') return true
  return (
    /^(?:config|config\.worktree|commondir)$/.test(name) && existsSync(path.join(path.dirname(file), 'HEAD'))
  )
}

/** A test for the paths that are written in a project's folder. */
export const controlFiles = (paths: PcPaths, cwd: string): ((written: string) => boolean) => {
  const roots = paths.seen(cwd, '.')
  const linked = LINKABLE.flatMap((name) => {
    const real = paths.real(paths.resolve(cwd, name))
    return real === paths.resolve(paths.real(cwd), name) ? [] : real
  })

  const hasControlName = (file: string): boolean => {
    // The project itself may lie in such a folder.
    const root = roots.find((root) => paths.contains(root, file))
    const way = root ? plainPath(file.slice(root.length)) : plainPath(file).replace(OWN_NOTES, '')
    const names = way.replace(WORKING_TREE, '').split('/')
    return names.some((name) => FOLDERS.includes(name)) || FILES.includes(names.at(-1) ?? '')
  }

  return (written) =>
    paths
      .seen(cwd, written)
      .some(
        (file) =>
          hasControlName(file) || makesRepository(file) || linked.some((one) => paths.contains(one, file)),
      )
}
