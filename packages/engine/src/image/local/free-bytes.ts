import { existsSync } from 'node:fs'
import { statfs } from 'node:fs/promises'
import { foldersUp } from '../../core'

const GIB = 2 ** 30

/** What must stay free beside any runtime or model. */
const DISK_MARGIN = 2 * GIB

/** Free bytes where the folder lies or will lie; null when the system does not tell. */
export const freeBytes = async (folder: string): Promise<number | null> => {
  const existing = foldersUp(folder).find(existsSync)
  const volume = existing && (await statfs(existing).catch(() => null))
  return volume ? volume.bavail * volume.bsize : null
}

/** In whole GiB what is needed and what is free, when that is too little for so many more bytes. */
export const tooFull = async (
  folder: string,
  bytes: number,
  free = freeBytes,
): Promise<{ needGb: number; freeGb: number } | null> => {
  const need = bytes + DISK_MARGIN
  const available = await free(folder)
  return available !== null && available < need
    ? { needGb: Math.ceil(need / GIB), freeGb: Math.floor(available / GIB) }
    : null
}
