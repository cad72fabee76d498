// `makes` functions for kinds whose number of results is not always one.
import type { FlowNode } from '@pelmoria/contract'

/** One result for each input picture. */
export const onePerInput = (_: FlowNode, arriving: number): number => arriving

/** As many results as the node requests from its model. */
export const requestedCount = ({ params }: FlowNode): number => Number(params.n || 1)
