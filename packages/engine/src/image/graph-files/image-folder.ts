// The image folder of a conversation holds its graphs, its run history and the folders "results", "outputs/GRAPH" and
// "jobs".
import { existsSync, mkdirSync } from 'node:fs'
import path from 'node:path'
import { IMAGE_DIR } from '@pelmoria/contract'
import { linkOnTheWay } from '../../core'
import { ownDir } from '../../work-files'
import { GRAPH_COPY } from './texts'

export const imageDir = (cwd: string): string => path.join(cwd, IMAGE_DIR)

/**
 * For reading: the folder or a subfolder. Undefined if it is missing, or if a link leads outside the conversation's
 * folder.
 */
export const ownImageDir = (cwd: string, sub = ''): string | undefined =>
  ownDir(cwd, path.join(imageDir(cwd), sub))

/** For writing: creates the folder if necessary. */
export const makeImageDir = (cwd: string, sub = ''): string => {
  const dir = path.join(imageDir(cwd), sub)
  if (!existsSync(cwd)) throw new Error(GRAPH_COPY.noFolder)
  if (linkOnTheWay(cwd, dir)) throw new Error(GRAPH_COPY.link)
  mkdirSync(dir, { recursive: true })
  if (!ownImageDir(cwd, sub)) throw new Error(GRAPH_COPY.link)
  return dir
}
