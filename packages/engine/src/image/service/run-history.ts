// The runs of a conversation, as JSON lines in "runs.jsonl" of its image folder. The file only grows: a run that has
// changed gets a new line, and the last one counts.
import { closeSync, createReadStream, fstatSync, openSync, readSync, writeSync } from 'node:fs'
import path from 'node:path'
import { createInterface } from 'node:readline'
import {
  type FlowRun,
  fields,
  isOneOf,
  isRecord,
  NODE_STATES,
  parseJson,
  RUN_STATUSES,
} from '@pelmoria/contract'
import { entryStatus } from '../../core'
import { roundUsd } from '../flow/usd'
import { makeImageDir, ownImageDir } from '../graph-files/image-folder'

const FILE = 'runs.jsonl'
const LOG_TAIL_BYTES = 1024 * 1024
const LAST_RUNS = 20

/** Adds a run to the history. Does not throw, since a run's results do not depend on its history. */
export const appendRun = (cwd: string, run: FlowRun): void => {
  try {
    const file = path.join(makeImageDir(cwd), FILE)
    if (entryStatus(file)?.isFile() === false) return
    const handle = openSync(file, 'a+')
    try {
      writeSync(handle, `${isTorn(handle) ? '\n' : ''}${JSON.stringify(run)}\n`)
    } finally {
      closeSync(handle)
    }
  } catch {
    // Without a folder or disk space the run is missing from the history.
  }
}

/** The steps whose results the run has paid for. */
const paidSteps = ({ nodes }: FlowRun) =>
  Object.entries(nodes).filter(([, { costUsd, files }]) => costUsd > 0 && files)

/**
 * Adds a line when a running run has paid for another result, so that a crash cannot hide it. The line at the run's end
 * replaces it.
 */
export const appendPaidResults = (cwd: string, before: FlowRun, run: FlowRun, now: number): void => {
  const paid = paidSteps(run)
  if (paid.length === paidSteps(before).length) return
  const costUsd = roundUsd(paid.reduce((sum, [, node]) => sum + node.costUsd, 0))
  appendRun(cwd, { ...run, status: 'cancelled', endedAt: now, costUsd, nodes: Object.fromEntries(paid) })
}

/** Whether an interrupted write has left half a line. The next run must then begin on a new line. */
const isTorn = (handle: number): boolean => {
  const { size } = fstatSync(handle)
  const last = Buffer.alloc(1)
  return size > 0 && readSync(handle, last, 0, 1, size - 1) === 1 && last.toString() !== '\n'
}

/** The path of the conversation's run history; undefined if there is none. */
const historyOf = (cwd: string): string | undefined => {
  const folder = ownImageDir(cwd)
  const file = folder && path.join(folder, FILE)
  return file && entryStatus(file)?.isFile() ? file : undefined
}

/** All runs, oldest first. */
export const allRuns = async (cwd: string): Promise<Iterable<FlowRun>> => {
  const runs = new Map<string, FlowRun>()
  const file = historyOf(cwd)
  if (!file) return []
  for await (const line of createInterface({ input: createReadStream(file) })) {
    const run = runLine(line)
    if (run) runs.set(run.id, run) // a run keeps its place when it has a later line
  }
  return runs.values()
}

/** Appends a new version of a run. `change` gets undefined if the run is not in the history. */
export const changeRun = async (
  cwd: string,
  id: string,
  change: (run: FlowRun | undefined) => FlowRun,
): Promise<void> => {
  const runs = [...(await allRuns(cwd))]
  appendRun(cwd, change(runs.find((run) => run.id === id)))
}

/** The runs with the last lines, newest first. */
export const readRuns = (cwd: string): FlowRun[] => {
  const file = historyOf(cwd)
  if (!file) return []
  try {
    const runs = new Map<string, FlowRun>()
    for (const line of tailOf(file).split('\n').reverse()) {
      if (runs.size === LAST_RUNS) break
      const run = runLine(line)
      if (run && !runs.has(run.id)) runs.set(run.id, run)
    }
    return [...runs.values()].sort((one, other) => Number(other.endedAt) - Number(one.endedAt))
  } catch {
    return [] // unreadable
  }
}

const tailOf = (file: string): string => {
  const handle = openSync(file, 'r')
  try {
    const { size } = fstatSync(handle)
    const tail = Buffer.alloc(Math.min(size, LOG_TAIL_BYTES))
    const read = readSync(handle, tail, 0, tail.length, size - tail.length)
    return tail.subarray(0, read).toString()
  } finally {
    closeSync(handle)
  }
}

/** Parses one line. Null for anything but a run, such as a line that was read in part. */
const runLine = (line: string): FlowRun | null => {
  const run = parseJson(line)
  if (!isRecord(run)) return null
  const { id, graph, status, startedAt, endedAt, estimateUsd, costUsd, by, nodes } = run
  const valid =
    typeof id === 'string' &&
    typeof graph === 'string' &&
    typeof status === 'string' &&
    isOneOf(RUN_STATUSES, status) &&
    [startedAt, estimateUsd, costUsd, endedAt === null ? 0 : endedAt].every(Number.isFinite) &&
    (by === 'ai' || by === 'person') &&
    isRecord(nodes) &&
    Object.values(nodes).every(isNodeState)
  return valid ? (run as unknown as FlowRun) : null
}

const isNodeState = (node: unknown): boolean => {
  const { state, costUsd, error, files } = fields(node)
  return (
    typeof state === 'string' &&
    isOneOf(NODE_STATES, state) &&
    Number.isFinite(costUsd) &&
    (error === undefined || typeof error === 'string') &&
    (files === undefined || (Array.isArray(files) && files.every((file) => typeof file === 'string')))
  )
}
