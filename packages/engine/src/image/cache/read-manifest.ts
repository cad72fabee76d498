import { type FlowNode, fields, records } from '@pelmoria/contract'
import { readJson } from '../../core'
import type { MediaValue, NodeInputs } from '../flow/flow-value'
import { readJob } from '../jobs/clip-job'
import { str } from '../kinds/params'
import { mediaValue } from '../media/media-value'
import { keyOf } from './cache-key'
import { resultPath } from './result-path'

/** The stored results of a node's work. Undefined unless all files exist unchanged. */
export const readManifest = async (cwd: string, key: string): Promise<MediaValue[] | undefined> => {
  const manifest = resultPath(cwd, `results/${key}.json`)
  const { files, at } = fields(manifest && readJson(manifest))
  const ordered = readJob(cwd, key)
  // The person has ordered the clip again and paid for it, so the stored one no longer counts.
  if (ordered && ordered.submittedAt > Number(at)) return undefined
  const values: MediaValue[] = []
  for (const { file, hash } of records(files)) {
    const name = str(file).replace(/^results\//, '')
    const found = name.startsWith(`${key}-`) ? resultPath(cwd, `results/${name}`) : undefined
    const value = found && (await mediaValue(found).catch(() => null)) // deleted in the meantime
    if (!value || value.hash !== hash) return undefined
    values.push(value)
  }
  return values.length > 0 ? values : undefined
}

/** The stored results of a node. Undefined also when its cache key cannot be computed. */
export const cachedIn = async (
  cwd: string,
  node: FlowNode,
  inputs: NodeInputs,
): Promise<MediaValue[] | undefined> => {
  try {
    return await readManifest(cwd, await keyOf(node, inputs, cwd))
  } catch {
    return undefined // such as a missing input file; the run itself reports it
  }
}
