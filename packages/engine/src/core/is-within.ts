import path from 'node:path'

/** Whether a path is the folder or lies in it, by its letters alone. The rules are those of this system unless given. */
export const isWithin = (
  folder: string,
  file: string,
  { relative, isAbsolute, sep }: Pick<typeof path, 'relative' | 'isAbsolute' | 'sep'> = path,
): boolean => {
  const way = relative(folder, file)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}
