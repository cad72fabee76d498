import type { Stats } from 'node:fs'

/** An error text when a file of the daemon belongs to another user, else null. */
export const ownerError = (file: string, { uid: owner }: Stats, uid: number): string | null =>
  owner === uid ? null : `${file} belongs to uid ${owner}`

/** An error text when other users can access the file, else null. */
export const accessError = (file: string, { mode }: Stats): string | null =>
  (mode & 0o077) === 0 ? null : `${file} is open to others (mode ${(mode & 0o777).toString(8)})`
