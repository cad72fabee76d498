import { lstatSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { MAX_ASSET_BYTES, typeOfName } from '@pelmoria/contract'
import { linkOnTheWay } from '../core'
import type { PictureUrl } from './mark-elements'
import { srcOf } from './picture-path'

/** The limits for the data URLs of one listing, and of one frame. */
export const MAX_LIST_PICTURES_BYTES = 64 * 1024 * 1024
const MAX_FRAME_PICTURES_BYTES = 24 * 1024 * 1024

/** Null for anything but a regular file. */
export const fileSize = (file: string): number | null => {
  try {
    const status = lstatSync(file)
    return status.isFile() ? status.size : null
  } catch {
    return null
  }
}

/** Null when the file cannot be read. */
export const dataUrlOf = (file: string): string | null => {
  try {
    return `data:${typeOfName(file)};base64,${readFileSync(file, 'base64')}`
  } catch {
    return null
  }
}

/** The path of a picture in the folder `root` of the project `cwd`, or null. */
export const pictureFile = (cwd: string, src: string, root: string): string | null => {
  if (!srcOf(src)) return null
  const file = path.join(root, src)
  return !linkOnTheWay(cwd, file) && (fileSize(file) ?? Infinity) <= MAX_ASSET_BYTES ? file : null
}

export interface PictureReader {
  /** Returns a `PictureUrl` for one frame, with its own size limit. Every use of a picture counts towards the limit. */
  forFrame(): PictureUrl
}

/** Converts picture paths into data URLs, for one listing or one frame operation. Each file is read only once. */
export const pictureReader = (cwd: string, maxList: number, root: string): PictureReader => {
  const urls = new Map<string, string | null>()
  let listRoom = maxList

  const urlOf = (src: string, room: number): string | null => {
    if (!urls.has(src)) {
      const file = pictureFile(cwd, src, root)
      // Do not read a file that cannot fit, or the cache would grow without a limit.
      if (file && ((fileSize(file) ?? 0) * 4) / 3 > room) return null
      urls.set(src, file && dataUrlOf(file))
    }
    const url = urls.get(src)
    return url && url.length <= room ? url : null
  }

  return {
    forFrame: () => {
      let frameRoom = MAX_FRAME_PICTURES_BYTES
      return (src) => {
        const url = urlOf(src, Math.min(frameRoom, listRoom))
        frameRoom -= url?.length ?? 0
        listRoom -= url?.length ?? 0
        return url
      }
    },
  }
}
