import path from 'node:path'
import { entryStatus } from '../../core'
import { graphName } from '../graph-files/graph-name'
import { imageDir, ownImageDir } from '../graph-files/image-folder'

const RESULT_NAME = /^[\w.-]+$/
const OUTPUT_NAME = /^(?!\.)[\p{L}\p{N}_\-. ]+$/u

/** A file's path within the image folder, such as "results/NAME". Runs and pages refer to files by it. */
export const relOf = (cwd: string, file: string): string =>
  path.relative(imageDir(cwd), file).split(path.sep).join('/')

/**
 * The full path of a result or output. Undefined when the name, which may come from anyone, is no plain file in the
 * image folder.
 */
export const resultPath = (cwd: string, file: unknown): string | undefined => {
  if (typeof file !== 'string' || file.includes('..')) return undefined
  const folders = file.split('/')
  const name = folders.pop() ?? ''
  const [top, graph] = folders
  const isResult = folders.length === 1 && top === 'results' && RESULT_NAME.test(name)
  const isOutput =
    folders.length === 2 && top === 'outputs' && graphName(graph) === graph && OUTPUT_NAME.test(name)
  const folder = isResult || isOutput ? ownImageDir(cwd, folders.join('/')) : undefined
  const found = folder && path.join(folder, name)
  return found && entryStatus(found)?.isFile() ? found : undefined
}
