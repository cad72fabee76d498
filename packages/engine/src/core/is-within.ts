import path from 'node:path'

/**
 * Normalizes a path for comparison. macOS treats both Unicode forms of a Korean letter as the same: the Finder creates
 * one form, and agents write the other.
 */
export const composed = (file: string, platform = process.platform): string =>
  platform === 'darwin' ? file.normalize('NFC') : file

/**
 * Whether `file` is the folder or lies in it. Compares the text only and follows no links. Uses this system's path
 * rules by default.
 */
export const isWithin = (
  folder: string,
  file: string,
  { relative, isAbsolute, sep }: Pick<typeof path, 'relative' | 'isAbsolute' | 'sep'> = path,
): boolean => {
  const fromFolder = relative(composed(folder), composed(file))
  return fromFolder !== '..' && !fromFolder.startsWith(`..${sep}`) && !isAbsolute(fromFolder)
}
