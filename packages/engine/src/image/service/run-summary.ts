import {
  AUDIO_MODEL_KINDS,
  type FlowGraph,
  isOneOf,
  type NodeKindName,
  VIDEO_MODEL_KINDS,
} from '@pelmoria/contract'
import type { RunPlan } from '../run/plan-run'
import type { ExceededCap } from './spend-caps'
import { IMAGE_COPY } from './texts'

export interface PricedRun extends Pick<RunPlan, 'usd' | 'paidNodes' | 'creditUsd' | 'code'> {
  name: string
  graph: FlowGraph
  /** The other PC that was chosen for the run. It runs the nodes that it can. */
  on?: string
}

/**
 * What the person agrees to: the model calls and their price, the first limit that it exceeds, and the whole code that
 * runs.
 */
export const runSummary = (run: PricedRun, caps: readonly ExceededCap[]): string => {
  const { name, creditUsd, code = [] } = run
  if (run.paidNodes.length === 0 && code.length === 0) return IMAGE_COPY.freeSummary(name)
  const credit = creditUsd ? IMAGE_COPY.creditNote(creditUsd) : ''
  return callsLine(run) + credit + (caps[0]?.note ?? '') + codeText(code)
}

const callsLine = ({ name, graph, usd, paidNodes, on }: PricedRun): string => {
  const paid = graph.nodes.filter(({ id }) => paidNodes.includes(id))
  const count = (kinds: readonly NodeKindName[]) => paid.filter(({ kind }) => isOneOf(kinds, kind)).length
  const clips = count(VIDEO_MODEL_KINDS)
  const sounds = count(AUDIO_MODEL_KINDS)
  const counts = { name, clips, sounds, images: paid.length - clips - sounds, pc: on !== undefined, usd }
  if (clips + sounds > 0) return IMAGE_COPY.videoSummary(counts)
  return paid.length > 0 ? IMAGE_COPY.runSummary(counts) : IMAGE_COPY.freeCode(name)
}

const codeText = (code: NonNullable<RunPlan['code']>): string =>
  code.length === 0
    ? ''
    : `${IMAGE_COPY.codeNote(code.length)}\n${code.map(({ node, script }) => IMAGE_COPY.codeBlock(node, script)).join('\n\n')}`
