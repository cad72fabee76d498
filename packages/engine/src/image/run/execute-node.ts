import { readManifest } from '../cache/read-manifest'
import { ResultStore } from '../cache/result-store'
import { makePosters } from '../ffmpeg/posters'
import type { NodeResult, RunContext } from '../flow/run-context'
import { roundUsd } from '../flow/usd'
import { pcOf } from '../graph-files/pc-of'
import { savedJob } from '../jobs/clip-jobs'
import { checkPrice } from './check-price'
import { checkDiskSpace } from './check-room'
import type { Execution } from './execution'
import { modelAccess } from './model-access'
import { modelCalls } from './model-calls'
import { runElsewhere } from './run-elsewhere'
import { Scratch } from './scratch'
import { RUN_COPY } from './texts'

/** Returns a node's stored results, or runs the node. */
export const executeNode = async (execution: Execution): Promise<NodeResult & { cached: boolean }> => {
  const { options, pc, node, kind, key, signal, spending } = execution
  const { cwd, force } = options
  const stored = kind.cached && !force.includes(node.id) ? await readManifest(cwd, key) : undefined
  if (stored) return { values: stored, costUsd: 0, cached: true }
  const otherPc = pcOf(node.where)
  const makesClip = kind.modelOutput !== undefined && otherPc === undefined
  // A clip that was already ordered costs nothing more.
  const isOrdered = makesClip && savedJob({ cwd, key, model: node.model }) !== null
  if (kind.paid && !isOrdered) {
    await checkPrice(execution)
    await checkDiskSpace(cwd)
  }
  checkCode(execution)
  // Other paid work enters the ledger later: a clip when it is ordered, and a node on another PC when that PC has
  // begun.
  if (kind.paid && !makesClip && otherPc === undefined) pc.spend.begin(execution.step)

  // Previews are made also after a stop, since the results of a stopped run are listed, too.
  const preview = (file: string) => pc.pixels.run('preview', { file }).catch(() => null)
  const store = new ResultStore({ cwd, graphName: options.name, key, preview })
  try {
    const result = otherPc ? await runElsewhere(execution, otherPc, store) : await runHere(execution, store)
    const costUsd = roundUsd(spending.usd) // includes calls that failed, which the kind does not know about
    if (kind.cached && store.kept.length > 0 && !result.partial) await store.writeManifest(costUsd, pc.now())
    return { ...result, costUsd, cached: false }
  } finally {
    await makePosters(pc.ffmpeg?.(), store.kept, signal)
    await store.makePreviews()
  }
}

/** Throws for a script that the person has not approved. */
const checkCode = ({ options, node, kind }: Execution): void => {
  const { resumeOnly, allowCode } = options
  if (kind.runsCode?.(node) === undefined) return
  if (resumeOnly) throw new Error(RUN_COPY.codeNotResumed)
  if (allowCode && !allowCode.has(node.id)) throw new Error(RUN_COPY.codeNotApproved)
}

const runHere = async (execution: Execution, store: ResultStore): Promise<NodeResult> => {
  const { options, pc, node, kind, inputs, signal, note } = execution
  const access = modelAccess(execution)
  execution.spending.paidWithCredits = access.meter !== undefined
  const scratch = new Scratch()
  const context: RunContext = {
    ...{ node, inputs, signal },
    cwd: options.cwd,
    graphName: options.name,
    model: access.model,
    pixels: pc.pixels,
    ...modelCalls(execution, access),
    keep: store.keep,
    save: store.save,
    doc: options.doc,
    ffmpeg: pc.ffmpeg?.(),
    blender: pc.blender?.(),
    note: (text) => note(text),
    scratch: scratch.path,
  }
  try {
    return await kind.run(context)
  } finally {
    await scratch.remove()
  }
}
