import { existsSync } from 'node:fs'
import { statfs } from 'node:fs/promises'
import { foldersUp } from '../../core'

const GIB = 2 ** 30

/** Space that must remain free after an installation. */
const DISK_MARGIN = 2 * GIB

/** Free bytes on the disk of a folder that need not exist yet. Null when the system does not report it. */
export const freeBytes = async (folder: string): Promise<number | null> => {
  const existing = foldersUp(folder).find(existsSync)
  const volume = existing && (await statfs(existing).catch(() => null))
  return volume ? volume.bavail * volume.bsize : null
}

/** Needed and free space in GiB if the disk is too full for this many more bytes. */
export const spaceShortage = async (
  folder: string,
  bytes: number,
  readFreeBytes = freeBytes,
): Promise<{ needGb: number; freeGb: number } | null> => {
  const need = bytes + DISK_MARGIN
  const available = await readFreeBytes(folder)
  return available !== null && available < need
    ? { needGb: Math.ceil(need / GIB), freeGb: Math.floor(available / GIB) }
    : null
}
