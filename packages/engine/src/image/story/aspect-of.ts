import type { FlowNode } from '@pelmoria/contract'
import type { ModelAdapter } from '../flow/model-adapter'
import { modelById } from '../models/model-list'
import { aspectParams } from './model-params'
import { ASPECT_SIZE } from './story-record'

/** The names of the parameters with which a node asked its model for this aspect ratio. */
export const aspectParamNames = (
  node: FlowNode,
  aspect: string | undefined,
  models: readonly ModelAdapter[],
): string[] =>
  paramsFor(node, aspect, models).flatMap(([name, value]) => (node.params[name] === value ? [name] : []))

const paramsFor = (node: FlowNode, aspect: string | undefined, models: readonly ModelAdapter[]) => {
  const model = modelById(node.model, models)
  return Object.entries(model ? aspectParams(model, aspect) : {})
}

/**
 * The aspect ratio of a story's existing nodes. Undefined if a node lacks a parameter for it: with a new parameter, its
 * picture would be made and charged again.
 */
export const aspectOf = (made: readonly FlowNode[], models: readonly ModelAdapter[]): string | undefined => {
  const possible = Object.keys(ASPECT_SIZE).filter((aspect) =>
    made.every((node) => paramsFor(node, aspect, models).every(([name]) => Object.hasOwn(node.params, name))),
  )
  for (const node of made) {
    const aspect = possible.find((one) => aspectParamNames(node, one, models).length > 0)
    if (aspect) return aspect
  }
  return undefined
}
