import { type FlowGraph, IMAGE_PROVIDERS } from '@pelmoria/contract'
import { resultPath } from '../cache/result-path'
import type { CreditMeter } from '../flow/credit-meter'
import type { ModelAdapter } from '../flow/model-adapter'
import { planRun, type RunPlan } from '../run/plan-run'
import { startRun } from '../run/start-run'
import { NODE, oneNodeGraph } from './one-node-graph'
import type { OpenedJob, ReceiverDeps } from './receiver-deps'
import { WORKER_COPY } from './texts'
import type { PcJobAnswer } from './wire-records'

export interface PlannedJob {
  graph: FlowGraph
  force: string[]
  /** As they were when the run was priced. */
  models: readonly ModelAdapter[]
  meters: ReadonlyMap<string, (() => CreditMeter) | undefined>
  plan: RunPlan
  /** How much must be fetched first for a model of this PC. */
  downloadBytes: number
}

/** Prices a job. Fails when this PC cannot run it. */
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
  const meters = new Map(IMAGE_PROVIDERS.map((provider) => [provider as string, keys.creditFor(provider)]))
  const plan = await planRun({
    ...{ cwd: dir, graph, force, models },
    hasKey: (provider) => keys.hasKey(provider),
    credit: (provider) => meters.get(provider) !== undefined,
  })
  if (plan.missingKeys.length > 0) throw new Error(WORKER_COPY.noKey(pcName(), plan.missingKeys))
  const downloadBytes = localModel && plan.paidNodes.includes(NODE) ? localDownload(localModel) : 0
  return { graph, force, models, meters, plan, downloadBytes }
}

/** Runs a job that may run. */
export const runJob = async (
  { job, request }: OpenedJob,
  { graph, force, models, meters, plan }: PlannedJob,
  { images, dir, onLeftBehind }: ReceiverDeps,
): Promise<PcJobAnswer<string>> => {
  const { keys, spend, fetch, pixels, clock, videoPollMs, sleep } = images.deps
  const run = startRun({
    ...{ id: `remote-${job.id.slice(0, 8)}`, cwd: dir, name: 'remote' },
    ...{ graph, force, models, fetch, pixels, videoPollMs, sleep },
    by: request.by,
    estimateUsd: plan.usd,
    prices: plan.prices,
    keyFor: (provider) => keys.get(provider),
    credit: (provider) => meters.get(provider),
    now: () => clock.now(),
    onChange: () => {},
    onNodeCost: (spent) => spend.record({ ...spent, runId: job.id, sessionKey: null, origin: 'remote' }),
    abortKeepsJobs: true, // the same request, sent again, goes on with them
  })
  job.runs(run)
  onLeftBehind(run.settled)
  const { status, costUsd, nodes } = await run.done
  const node = nodes[NODE]
  if (node?.state !== 'done' && node?.state !== 'cached') throw new Error(node?.error ?? status)
  const files = (node.files ?? []).flatMap((file) => resultPath(dir, file) ?? [])
  return {
    ...{ v: 1, job: job.id, ok: true, images: files, costUsd },
    ...(node.error && { partial: node.error }),
  }
}
