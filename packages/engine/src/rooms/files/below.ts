import path from 'node:path'
import { composed, isWithin } from '../../core'

/** The relative path from a folder to a file in it; null for a file elsewhere, and for the folder itself. */
export const pathBelow = (folder: string, file: string): string | null =>
  (isWithin(folder, file) && path.relative(composed(folder), composed(file))) || null

export const isHidden = (relativePath: string): boolean =>
  relativePath.split(path.sep).some((part) => part.startsWith('.'))
