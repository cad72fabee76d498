import {
  AUDIO_MODEL_KINDS,
  type FlowNode,
  type ImageModelView,
  isOneOf,
  type NodeKindName,
  VIDEO_MODEL_KINDS,
} from '@pelmoria/contract'
import { usd } from '../money'
import { VID } from '../texts'
import { NODE_COPY } from './texts'

const MODEL_KINDS = ['generate', 'inpaint', 'outpaint', 'remove_bg'] as const satisfies NodeKindName[]

const ALL_MODEL_KINDS = [...MODEL_KINDS, ...VIDEO_MODEL_KINDS, ...AUDIO_MODEL_KINDS] as const

/** Whether a node of this kind calls a model. */
export const callsModel = (kind: NodeKindName): boolean => isOneOf(ALL_MODEL_KINDS, kind)

/** The parameters that belong to the kind, not to its model. */
const OWN_PARAMS: Partial<Record<NodeKindName, readonly string[]>> = {
  inpaint: ['feather'],
  outpaint: ['feather', 'left', 'right', 'top', 'bottom', 'aspect'],
}

/** The models that can do the work of a node. */
export const modelsFor = (kind: NodeKindName, models: readonly ImageModelView[]): ImageModelView[] =>
  models.filter(({ output, videoNodes, audioNodes, edits }) => {
    if (isOneOf(VIDEO_MODEL_KINDS, kind)) return output === 'video' && videoNodes?.includes(kind)
    if (isOneOf(AUDIO_MODEL_KINDS, kind)) return output === 'audio' && audioNodes?.includes(kind)
    return output === undefined && (edits || kind === 'generate')
  })

const unitOf = (output: ImageModelView['output']): string => {
  if (output === undefined) return NODE_COPY.price.picture
  return output === 'video' ? VID.perClip : VID.perSound
}

export const modelLine = ({ label, where, output, defaultUsd, keySet }: ImageModelView): string =>
  [
    label,
    where === 'local' ? NODE_COPY.price.free : `${usd(defaultUsd)}${unitOf(output)}`,
    !keySet && NODE_COPY.price.noKey,
  ]
    .filter(Boolean)
    .join(' · ')

/**
 * The node with another model. Parameters that the new model does not know are removed; a node on another PC stays
 * there.
 */
export const withModel = (node: FlowNode, id: string, models: readonly ImageModelView[]): FlowNode => {
  const model = models.find((one) => one.id === id)
  const kept = ['prompt', ...(OWN_PARAMS[node.kind] ?? []), ...Object.keys(model?.params ?? {})]
  return {
    ...node,
    model: id,
    where: node.where.startsWith('pc:') ? node.where : (model?.where ?? 'cloud'),
    params: Object.fromEntries(Object.entries(node.params).filter(([key]) => kept.includes(key))),
  }
}
