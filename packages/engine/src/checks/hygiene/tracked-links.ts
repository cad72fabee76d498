import path from 'node:path'
import { gitOutput } from './git'

const LINKS_MS = 10_000

/** The symbolic links below a folder that belong to its repository. */
export const trackedLinks = async (folder: string): Promise<string[]> => {
  const files = (await gitOutput(['ls-files', '-s', '-z'], folder, LINKS_MS)) ?? ''
  return [...files.matchAll(/(?:^|\0)120000 [^\t]+\t([^\0]+)/g)].map(([, name = '']) =>
    path.join(folder, name),
  )
}
