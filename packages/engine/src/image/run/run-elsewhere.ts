import type { ResultStore } from '../cache/result-store'
import { GivenUp } from '../flow/given-up'
import { PaidFailure } from '../flow/paid-failure'
import type { NodeResult } from '../flow/run-context'
import { clipId } from '../jobs/clip-job'
import { estimateOf } from './check-price'
import type { Execution } from './execution'
import { RUN_COPY } from './texts'

/** Runs a node on another PC. Its results are stored here like local ones. */
export const runElsewhere = async (
  execution: Execution,
  otherPc: string,
  store: ResultStore,
): Promise<NodeResult> => {
  const { options, pc, node, inputs, step, signal, note } = execution
  const { force, name, by } = options
  if (!pc.remote) throw new Error(RUN_COPY.noRemote)
  const estimateUsd = await estimateOf(execution)
  let hasBegun = false
  const begun = () => {
    hasBegun = true
    pc.spend.begin(step)
  }
  const call = {
    ...{ node, inputs, signal, note, begun, by, estimateUsd },
    pc: otherPc,
    force: force.includes(node.id),
    graph: name,
  }
  const { images: made, ...answer } = await pc.remote(call).catch((error: unknown) => {
    if (error instanceof PaidFailure) bookUnfinished(execution, otherPc, error.costUsd)
    else if (error instanceof GivenUp && hasBegun) bookUnfinished(execution, otherPc, estimateUsd)
    throw error
  })
  bookAnswer(execution, otherPc, answer.costUsd)
  note()
  return { values: await store.keep(made), ...answer }
}

/**
 * Books the cost of a node that gave no result. The other PC may still finish a clip, which a later run then fetches.
 */
const bookUnfinished = ({ pc, kind, key, step, spending }: Execution, otherPc: string, usd: number): void => {
  if (usd > 0 && kind.modelOutput) pc.clips.leaveToOtherPc(step, clipId(otherPc, key), usd)
  else spending.usd += usd
}

/** Books the cost of a node that gave a result. */
const bookAnswer = ({ pc, key, step, spending }: Execution, otherPc: string, usd: number): void => {
  spending.usd += usd
  const clip = clipId(otherPc, key)
  if (pc.spend.dueFor(clip) === undefined) return
  // An earlier run ordered this clip. If the other PC charges for it now, this step pays. If it is free now, the
  // earlier run has paid for it.
  if (usd > 0) pc.spend.shareClip(clip, [step])
  pc.spend.recordClip(clip, usd || undefined)
  spending.bookedUsd += usd
}
