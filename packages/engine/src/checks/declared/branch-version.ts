import { realpathSync } from 'node:fs'
import path from 'node:path'
import { checkoutOf, fileVersion, gitFolders, readIfPresent } from '../../core'

/**
 * Returns a text that changes with the default branch of the folder's repository; null if there is none. Reads git's
 * files directly, since starting git for each of many projects is slow.
 */
export const branchVersion = (folder: string): string | null => {
  const checkout = checkoutOf(realpathSync(folder))
  if (checkout === undefined) return null
  const { shared: repository } = gitFolders(checkout)
  // git's newer format for storing references.
  const tables = fileVersion(path.join(repository, 'reftable', 'tables.list'))
  if (tables) return tables
  const head = readIfPresent(path.join(repository, 'refs/remotes/origin/HEAD'))?.toString()
  const [, ref] = /^ref: (refs\/remotes\/.+)/.exec(head ?? '') ?? []
  if (ref === undefined) return null
  const commit =
    readIfPresent(path.join(repository, ref)) ?? fileVersion(path.join(repository, 'packed-refs'))
  return `${ref} ${commit}`
}
