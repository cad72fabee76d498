import { type Fields, type FlowNode, isRecord } from '@pelmoria/contract'
import type { ModelAdapter } from '../flow/model-adapter'
import type { NodeKind } from '../flow/node-kind'
import { NODE_KINDS, nodeKind } from '../kinds/node-kinds'
import { need } from './graph-fault'
import { pcOf } from './pc-of'

/** Returns the normal form of one node. Throws its first fault, so the order of the checks matters. */
export const validNode = (raw: Fields, id: string, models: readonly ModelAdapter[]): FlowNode => {
  const kind = typeof raw.kind === 'string' ? nodeKind(raw.kind) : undefined
  need(kind, `node "${id}": unknown kind "${raw.kind}" (kinds: ${Object.keys(NODE_KINDS).join(', ')})`)
  const { params = {}, pos } = raw
  need(isRecord(params), `node "${id}": params must be an object`)

  const node: FlowNode = { id, kind: kind.kind, params, where: placeOf(raw, id, kind, models) }
  const model = modelOf(raw, id, kind, models)
  if (model) node.model = model
  if (isRecord(pos) && Number.isFinite(pos.x) && Number.isFinite(pos.y)) {
    node.pos = { x: pos.x as number, y: pos.y as number }
  }
  const fault = kind.check(node, models)
  need(fault === null, `node "${id}": ${fault}`)
  return node
}

const placeOf = (raw: Fields, id: string, kind: NodeKind, models: readonly ModelAdapter[]): string => {
  const model = kind.paid ? models.find((known) => known.id === raw.model) : undefined
  const own = model?.where ?? kind.where
  const asked = raw.where ?? own
  if (asked === own) return own
  const withModel = kind.paid ? ' with this model' : ''
  const orElsewhere = kind.portable ? ' or "pc:<id>" (another PC of yours, image_pcs)' : ''
  need(
    kind.portable && typeof asked === 'string' && pcOf(asked),
    `node "${id}": a ${kind.kind} node${withModel} runs where "${own}"${orElsewhere}`,
  )
  return asked
}

const modelOf = (
  { model }: Fields,
  id: string,
  kind: NodeKind,
  models: readonly ModelAdapter[],
): string | undefined => {
  if (model !== undefined) {
    need(kind.paid, `node "${id}": a ${kind.kind} node takes no model`)
    need(typeof model === 'string', `node "${id}": model must be a "provider/model" string`)
  }
  if (!kind.paid) return undefined
  const fitting = models.filter(({ output }) => output === kind.modelOutput).map((known) => known.id)
  need(
    typeof model === 'string' && fitting.includes(model),
    `node "${id}": model must be one of ${fitting.join(', ')}`,
  )
  return model
}
