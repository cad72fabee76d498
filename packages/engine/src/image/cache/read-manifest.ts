import { type FlowNode, fields, records } from '@pelmoria/contract'
import { readJson } from '../../core'
import type { MediaValue, NodeInputs } from '../flow/flow-value'
import { readJob } from '../jobs/video-job'
import { str } from '../kinds/params'
import { mediaValue } from '../media/media-value'
import { keyOf } from './cache-key'
import { resultPath } from './result-path'

/** The kept results of a node's work; undefined unless every file is there and unchanged. */
export const readManifest = async (cwd: string, key: string): Promise<MediaValue[] | undefined> => {
  const manifest = resultPath(cwd, `results/${key}.json`)
  const { files, at } = fields(manifest && readJson(manifest))
  const ordered = readJob(cwd, key)
  // The person had the clip made again. They have paid for the new one, which is still to come.
  if (ordered && ordered.submittedAt > Number(at)) return undefined
  const values: MediaValue[] = []
  for (const { file, hash } of records(files)) {
    const name = str(file).replace(/^results\//, '')
    const found = name.startsWith(`${key}-`) ? resultPath(cwd, `results/${name}`) : undefined
    const value = found && (await mediaValue(found).catch(() => null)) // deleted meanwhile
    if (!value || value.hash !== hash) return undefined
    values.push(value)
  }
  return values.length > 0 ? values : undefined
}

/** The kept results of a node; undefined also when its key cannot be told. */
export const cachedIn = async (
  cwd: string,
  node: FlowNode,
  inputs: NodeInputs,
): Promise<MediaValue[] | undefined> => {
  try {
    return await readManifest(cwd, await keyOf(node, inputs, cwd))
  } catch {
    return undefined // such as a missing file that the node names; the run itself will say so
  }
}
