// `makes` functions for kinds whose number of results is not always one.
import type { FlowNode } from '@pelmoria/contract'

/** One for each picture that arrives. */
export const onePerInput = (_: FlowNode, arriving: number): number => arriving

/** As many as the node asks its model for. */
export const numberAsked = ({ params }: FlowNode): number => Number(params.n || 1)
