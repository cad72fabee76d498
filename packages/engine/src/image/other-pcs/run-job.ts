import { type FlowGraph, IMAGE_PROVIDERS } from '@pelmoria/contract'
import { resultPath } from '../cache/result-path'
import { planRun, type RunPlan } from '../run/plan-run'
import { startRun } from '../run/start-run'
import { NODE, oneNodeGraph } from './one-node-graph'
import type { OpenedJob, ReceiverDeps } from './receiver-deps'
import { WORKER_COPY } from './texts'
import type { PcJobAnswer } from './wire-records'

export interface PlannedJob {
  graph: FlowGraph
  force: string[]
  /** The providers that credits pay for during the whole run. */
  credited: ReadonlySet<string>
  plan: RunPlan
  /** Bytes to download first for a local model. */
  downloadBytes: number
}

/** Plans a job and calculates its price. Throws when this PC cannot run it. */
export const planJob = async (
  { request }: OpenedJob,
  { images, dir, pcName, localDownload }: ReceiverDeps,
): Promise<PlannedJob> => {
  const { models } = images.runs
  const { keys } = images.deps
  const { model } = request.node
  const localModel = model?.startsWith('local/') ? model : undefined
  if (localModel && !models.some(({ id }) => id === localModel)) {
    throw new Error(WORKER_COPY.noLocal(pcName(), localModel))
  }
  const graph = oneNodeGraph(request, { dir, models })
  const force = request.force ? [NODE] : []
  await keys.ready()
  const credited = new Set<string>(IMAGE_PROVIDERS.filter((provider) => keys.credited(provider)))
  const plan = await planRun({
    ...{ cwd: dir, graph, force, models },
    hasKey: (provider) => keys.hasKey(provider),
    credit: (provider) => credited.has(provider),
  })
  if (plan.missingKeys.length > 0) throw new Error(WORKER_COPY.noKey(pcName(), plan.missingKeys))
  const downloadBytes = localModel && plan.paidNodes.includes(NODE) ? localDownload(localModel) : 0
  return { graph, force, credited, plan, downloadBytes }
}

/** Runs an allowed job. */
export const runJob = async (
  { job, request }: OpenedJob,
  { graph, force, credited, plan }: PlannedJob,
  { images, dir }: ReceiverDeps,
): Promise<PcJobAnswer<string>> => {
  const run = startRun(
    {
      ...{ id: job.id, sessionKey: null, cwd: dir, name: 'remote', graph, force, credited, by: request.by },
      estimateUsd: plan.usd,
      prices: plan.prices,
      keepsClips: true, // if the sender repeats the request, it gets the clips
    },
    images.runs.pc,
  )
  job.attachRun(run)
  const { status, costUsd, nodes } = await run.done
  const node = nodes[NODE]
  if (node?.state !== 'done' && node?.state !== 'cached') {
    const leftUsd = images.deps.spend.unfinishedClips(job.id).usd // the price of a clip that goes on being made
    return { v: 1, job: job.id, ok: false, error: node?.error ?? status, costUsd: costUsd + leftUsd }
  }
  const files = (node.files ?? []).flatMap((file) => resultPath(dir, file) ?? [])
  return {
    ...{ v: 1, job: job.id, ok: true, images: files, costUsd },
    ...(node.error && { partial: node.error }),
  }
}
