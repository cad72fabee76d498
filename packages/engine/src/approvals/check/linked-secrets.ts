import { readdir, realpath } from 'node:fs/promises'
import type { SecretPaths } from './secret-paths'
import { type FollowedPath, ShellPaths } from './shell-paths'
import { SHELL_TOOLS } from './tool-names'

/** How many folders are listed at the same time. */
const AT_ONCE = 32
/** A search through more folders than this always needs consent. */
const MOST_FOLDERS = 200_000

/** The paths below which the call would follow links, as "grep -R" and "find | xargs cat" do. */
export const followedPaths = (
  tool: string,
  input: unknown,
  cwd: string,
  secrets: SecretPaths,
): FollowedPath[] =>
  SHELL_TOOLS.includes(tool) ? new ShellPaths(tool, input, cwd, secrets).followedPaths() : []

/** Whether a link below these paths leads to a secret. A cloned project may contain such a link. */
export const linksToSecret = async (
  followed: readonly FollowedPath[],
  secrets: SecretPaths,
  trackedLinks: (folder: string) => Promise<string[]> = async () => [],
): Promise<boolean> => {
  const pathsOf = (how: FollowedPath['how']) => followed.flatMap((one) => (one.how === how ? one.path : []))
  const tracked = await Promise.all(pathsOf('tracked').map(trackedLinks))
  const isSecret = secrets.secretTest(secrets.paths.home)
  const leadsToSecret = (link: string) => isSecret(link, { reads: false, descends: true })
  return (
    tracked.flat().some(leadsToSecret) ||
    (await hasLinkBelow(pathsOf('names'), { leadsToSecret, secrets, enters: false })) ||
    hasLinkBelow(pathsOf('search'), { leadsToSecret, secrets, enters: true })
  )
}

interface LinkSearch {
  leadsToSecret(link: string): boolean
  secrets: SecretPaths
  /** Whether to search in linked folders too. */
  enters: boolean
}

const hasLinkBelow = async (
  paths: readonly string[],
  { leadsToSecret, secrets, enters }: LinkSearch,
): Promise<boolean> => {
  const pending: string[] = []
  const roots: string[] = []
  const addRoot = (folder: string) => {
    if (roots.some((root) => secrets.paths.contains(root, folder))) return
    roots.push(folder)
    pending.push(folder)
  }
  const hasSecretLink = async (folder: string): Promise<boolean> => {
    // Skip a folder that cannot be listed: the agent cannot list it either.
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      const path = `${folder}/${entry.name}`
      if (entry.isDirectory()) pending.push(path)
      if (!entry.isSymbolicLink()) continue
      const target = await realpath(path).catch(() => null)
      if (target !== null && roots.some((root) => secrets.paths.contains(root, target))) continue
      // Also check a link whose target the engine cannot find: in /proc it may belong to a process that only the agent
      // sees.
      if (leadsToSecret(path)) return true
      if (target !== null && enters) addRoot(target)
    }
    return false
  }

  for (const path of paths) addRoot(secrets.paths.real(path))
  for (let listed = 0; pending.length > 0; listed += AT_ONCE) {
    const found = await Promise.all(pending.splice(-AT_ONCE).map(hasSecretLink))
    if (found.includes(true) || listed > MOST_FOLDERS) return true
  }
  return false
}
