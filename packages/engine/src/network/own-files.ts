import type { Stats } from 'node:fs'

/** What is wrong with the owner of a file of the daemon, or null. */
export const belongsToOthers = (file: string, { uid: owner }: Stats, uid: number): string | null =>
  owner === uid ? null : `${file} belongs to uid ${owner}`

/** What is wrong with its rights, or null. */
export const openToOthers = (file: string, { mode }: Stats): string | null =>
  (mode & 0o077) === 0 ? null : `${file} is open to others (mode ${(mode & 0o777).toString(8)})`
