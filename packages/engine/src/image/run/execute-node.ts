import { readManifest } from '../cache/read-manifest'
import { ResultStore, thumbOf } from '../cache/result-store'
import { make } from '../ffmpeg/make'
import { posterArgs } from '../ffmpeg/media-args'
import type { FlowValue } from '../flow/flow-value'
import type { NodeResult, RunContext } from '../flow/run-context'
import { roundUsd } from '../flow/usd'
import { pcOf } from '../graph-files/pc-of'
import { forgetJob } from '../jobs/video-job'
import { checkPrice } from './check-price'
import { checkRoom } from './check-room'
import type { Execution } from './execution'
import { modelAccess } from './model-access'
import { modelCalls } from './model-calls'
import { runElsewhere } from './run-elsewhere'
import { Scratch } from './scratch'
import { RUN_COPY } from './texts'
import { savedJob } from './video-call'

/** What a node's work gives: kept results from an earlier run, or those of its kind. */
export const executeNode = async (execution: Execution): Promise<NodeResult & { cached: boolean }> => {
  const { options, node, kind, key, spending } = execution
  const { cwd, force, now, jobs, pixels } = options
  const kept = kind.cached && !force.includes(node.id) ? await readManifest(cwd, key) : undefined
  if (kept) return { values: kept, costUsd: 0, cached: true }
  const pc = pcOf(node.where)
  const isOrdered = pc === undefined && savedJob(execution) !== null // and costs no more than it does already
  if (kind.paid && !isOrdered) {
    await checkPrice(execution)
    await checkRoom(cwd)
  }
  checkCode(execution)

  // Without the signal: what a stopped run has made is listed like any other result.
  const preview = (file: string) => pixels.run('preview', { file }).catch(() => null)
  const store = new ResultStore({ cwd, graphName: options.name, key, preview })
  try {
    const result = pc ? await runElsewhere(execution, pc, store) : await runHere(execution, store)
    const costUsd = roundUsd(spending.usd) // the kind does not know what a call cost that failed while it went on
    if (kind.cached && store.kept.length > 0 && !result.partial) await store.writeManifest(costUsd, now())
    if (kind.modelOutput === 'video') forgetJob(cwd, key, jobs) // its clip is stored
    return { ...result, costUsd, cached: false }
  } finally {
    await makePosters(execution, store.kept)
    await store.makePreviews()
  }
}

/** Fails for a program text that the person has not approved. */
const checkCode = ({ options, node, kind }: Execution): void => {
  const { resumeOnly, allowCode } = options
  if (kind.runsCode?.(node) === undefined) return
  if (resumeOnly) throw new Error(RUN_COPY.codeNotResumed)
  if (allowCode && !allowCode.has(node.id)) throw new Error(RUN_COPY.codeNotApproved)
}

const runHere = async (execution: Execution, store: ResultStore): Promise<NodeResult> => {
  const { options, node, kind, inputs, signal, note } = execution
  const access = modelAccess(execution)
  execution.spending.credited = access.meter !== undefined
  const scratch = new Scratch()
  const context: RunContext = {
    ...{ node, inputs, signal },
    cwd: options.cwd,
    graphName: options.name,
    model: access.model,
    pixels: options.pixels,
    ...modelCalls(execution, access),
    keep: store.keep,
    save: store.save,
    doc: options.doc,
    ffmpeg: options.ffmpeg?.(),
    blender: options.blender?.(),
    note: (text) => note(text),
    scratch: scratch.path,
  }
  try {
    return await kind.run(context)
  } finally {
    await scratch.remove()
  }
}

const makePosters = async ({ options, signal }: Execution, kept: readonly FlowValue[]): Promise<void> => {
  const ffmpeg = options.ffmpeg?.()
  for (const value of kept) {
    if (!ffmpeg || value.type !== 'video') continue
    // A clip is worth keeping without its poster.
    await make(ffmpeg, 'poster', posterArgs(value.path), thumbOf(value.path), signal).catch(() => {})
  }
}
