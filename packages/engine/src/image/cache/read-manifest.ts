import { type FlowNode, fields, records } from '@pelmoria/contract'
import { readJson } from '../../core'
import type { MediaValue, NodeInputs } from '../flow/flow-value'
import { str } from '../kinds/params'
import { mediaValue } from '../media/media-value'
import { keyOf } from './cache-key'
import { resultPath } from './result-path'

/** The kept results of a node's work; undefined unless every file is there and unchanged. */
export const readManifest = async (cwd: string, key: string): Promise<MediaValue[] | undefined> => {
  const manifest = resultPath(cwd, `results/${key}.json`)
  const entries = manifest ? records(fields(readJson(manifest)).files) : []
  const values: MediaValue[] = []
  for (const { file, hash } of entries) {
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
