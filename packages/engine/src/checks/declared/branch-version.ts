import { realpathSync, statSync } from 'node:fs'
import path from 'node:path'
import { checkoutOf, readIfPresent } from '../../core'

const versionOf = (file: string): string => {
  const stats = statSync(file, { throwIfNoEntry: false })
  return stats ? [stats.mtimeMs, stats.size, stats.ino].join(' ') : ''
}

/** Where git keeps the branches of a checkout. */
const repositoryOf = (checkout: string): string => {
  const link = path.join(checkout, '.git')
  if (statSync(link).isDirectory()) return link
  const own = path.resolve(checkout, /^gitdir: (.*)/.exec(String(readIfPresent(link)))?.[1] ?? '')
  return path.resolve(own, readIfPresent(path.join(own, 'commondir'))?.toString().trim() ?? '')
}

/**
 * Changes with the default branch of a folder's repository; null where there is none. Read from git's own files, since
 * starting git for each of many projects would hold up the engine, and on a Mac without git open the system's installer.
 */
export const branchVersion = (folder: string): string | null => {
  const checkout = checkoutOf(realpathSync(folder))
  if (checkout === undefined) return null
  const repository = repositoryOf(checkout)
  const tables = versionOf(path.join(repository, 'reftable', 'tables.list'))
  if (tables) return tables
  const head = readIfPresent(path.join(repository, 'refs/remotes/origin/HEAD'))?.toString()
  const [, ref] = /^ref: (refs\/remotes\/.+)/.exec(head ?? '') ?? []
  if (ref === undefined) return null
  const commit = readIfPresent(path.join(repository, ref)) ?? versionOf(path.join(repository, 'packed-refs'))
  return `${ref} ${commit}`
}
