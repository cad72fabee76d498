import { existsSync } from 'node:fs'
import path from 'node:path'
import type { PcPaths } from './pc-paths'

// Control files decide what git and the agent programs run without asking. An agent that writes one could switch off
// the permission check.

const FOLDERS = ['.git', '.claude', '.codex', '.gemini', '.agents']
const FILES = ['.mcp.json', '.claude.json', '.gitconfig']
/** Control files and folders that may be symbolic links. Writing to the target of such a link changes them too. */
const LINKABLE = [
  ...FOLDERS,
  ...FILES,
  ...['.git/config', '.git/hooks', '.claude/settings.json', '.claude/settings.local.json'],
  ...['.codex/config.toml', '.gemini/settings.json'],
]

/**
 * Parts of a path that do not make its file a control file, although they contain ".claude": work trees in the project,
 * and Claude's notes and plans in the home folder.
 */
const WORKING_TREE = /(?:^|\/)\.claude\/worktrees\/[^/]+(?=\/|$)/g
const OWN_NOTES = /\/\.claude\/(?:projects|plans)(?=\/)/

/** The path as a case-insensitive file system reads it. Windows also ignores stream names and trailing dots. */
export const plainPath = (file: string): string =>
  file
    .normalize('NFKC')
    .toLowerCase()
    .split(/[/\\]/)
    .map((name) => name.replace(/:.*/s, '').replace(/(?<![. ])[. ]+$/, ''))
    .join('/')

/** git treats a folder with a file "HEAD" and a few others as a repository, and obeys the "config" in it. */
const makesRepository = (file: string): boolean => {
  const name = path.basename(file).toLowerCase()
  if (name === 'head') return true
  return (
    /^(?:config|config\.worktree|commondir)$/.test(name) && existsSync(path.join(path.dirname(file), 'HEAD'))
  )
}

/**
 * Returns a test whether writing to a path changes a control file, which decides what git or an agent runs without
 * asking.
 */
export const controlFileTest = (paths: PcPaths, cwd: string): ((written: string) => boolean) => {
  const roots = paths.resolveAll(cwd, '.')
  const linkTargets = LINKABLE.flatMap((name) => {
    const real = paths.real(paths.resolve(cwd, name))
    return real === paths.resolve(paths.real(cwd), name) ? [] : real
  })

  const hasControlName = (file: string): boolean => {
    // The project itself may lie in a control folder, such as ".claude", so only the part below its root counts.
    const root = roots.find((root) => paths.contains(root, file))
    const relevantPart = root ? plainPath(file.slice(root.length)) : plainPath(file).replace(OWN_NOTES, '')
    const names = relevantPart.replace(WORKING_TREE, '').split('/')
    return names.some((name) => FOLDERS.includes(name)) || FILES.includes(names.at(-1) ?? '')
  }

  return (written) =>
    paths
      .resolveAll(cwd, written)
      .some(
        (file) =>
          hasControlName(file) ||
          makesRepository(file) ||
          linkTargets.some((one) => paths.contains(one, file)),
      )
}
