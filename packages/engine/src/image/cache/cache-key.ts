import { type FlowNode, isRecord } from '@pelmoria/contract'
import { sha256 } from '../../core'
import type { NodeInputs } from '../flow/flow-value'
import { NODE_KINDS } from '../kinds/node-kinds'

/** Compact JSON with sorted keys, so that the order of a record's fields does not matter. */
const canonical = (value: unknown): string => {
  if (Array.isArray(value)) return `[${value.map(canonical).join()}]`
  if (!isRecord(value)) return JSON.stringify(value)
  const entries = Object.keys(value).sort()
  return `{${entries.map((key) => `${JSON.stringify(key)}:${canonical(value[key])}`).join()}}`
}

/** Hash of a node's work: its kind, parameters and inputs, independent of the graph and the PC. */
export const cacheKey = (
  { kind, model, params }: Pick<FlowNode, 'kind' | 'model' | 'params'>,
  inputs: NodeInputs,
  salt?: string,
): string => {
  const hashes = Object.keys(inputs)
    .sort()
    .map((port) => [port, inputs[port]?.map(({ hash }) => hash)])
  const work = [
    `"v":1`,
    `"kind":${JSON.stringify(kind)}`,
    `"model":${JSON.stringify(model ?? null)}`,
    `"params":${canonical(params)}`,
    `"inputs":${JSON.stringify(hashes)}`,
    ...(salt === undefined ? [] : [`"salt":${JSON.stringify(salt)}`]),
  ]
  return sha256(`{${work.join()}}`).slice(0, 40)
}

export const keyOf = async (node: FlowNode, inputs: NodeInputs, cwd: string): Promise<string> =>
  cacheKey(node, inputs, await NODE_KINDS[node.kind].salt?.(node, cwd))
