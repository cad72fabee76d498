import { rmSync } from 'node:fs'
import path from 'node:path'
import { finite, isRecord, text } from '@pelmoria/contract'
import { entryStatus, readJson, writeFileDurableSync } from '../../core'
import { makeImageDir, ownImageDir } from '../graph-files/image-folder'
import { type JobIndex, KEY } from './job-index'

const HANDLE_MAX = 4000

/** A clip that a model is making. It is saved before anybody waits for it, because from then on it has to be paid. */
export interface ClipJob {
  v: 1
  /** The node's cache key, which also names the file. */
  key: string
  /** The model's id. */
  model: string
  /** The handle that the model returned. Empty during the submission, when readers ignore the file. */
  job: string
  submittedAt: number
  /** The graph's name. */
  graph: string
  nodeId: string
  /** The run that submitted the job. */
  runId: string
  sessionKey: string | null
  by: 'ai' | 'person'
  estimateUsd: number
}

export interface SavedJob extends ClipJob {
  /** The conversation's folder. */
  cwd: string
}

export const parseJob = (raw: unknown): ClipJob | null => {
  if (!isRecord(raw)) return null
  const { v, key, model, job, submittedAt, graph, nodeId, runId, sessionKey, by, estimateUsd } = raw
  const known =
    v === 1 &&
    typeof key === 'string' &&
    KEY.test(key) &&
    typeof model === 'string' &&
    typeof job === 'string' &&
    job !== '' &&
    job.length <= HANDLE_MAX &&
    typeof submittedAt === 'number' &&
    typeof graph === 'string' &&
    typeof nodeId === 'string' &&
    typeof runId === 'string'
  if (!known) return null
  return {
    ...{ v, key, model, job, submittedAt, graph, nodeId, runId },
    sessionKey: text(sessionKey) ?? null,
    by: by === 'ai' ? 'ai' : 'person',
    estimateUsd: finite(estimateUsd) ?? 0,
  }
}

/** Identifies a clip in the ledger. `place` is a folder or another PC. */
export const clipId = (place: string, key: string): string => `${key} ${place}`

/** Path of a job's file, whether or not it exists. */
const jobFile = (cwd: string, key: string): string | undefined => {
  const dir = KEY.test(key) ? ownImageDir(cwd, 'jobs') : undefined
  return dir && path.join(dir, `${key}.json`)
}

export const readJob = (cwd: string, key: string): ClipJob | null => {
  const file = jobFile(cwd, key)
  const job = file && entryStatus(file)?.isFile() ? parseJob(readJson(file)) : null
  return job?.key === key ? job : null
}

export const writeJob = (cwd: string, job: ClipJob): void =>
  writeFileDurableSync(path.join(makeImageDir(cwd, 'jobs'), `${job.key}.json`), JSON.stringify(job))

/** Saves a job and adds it to the index, which the next start reads. */
export const saveJob = (cwd: string, job: ClipJob, index: JobIndex): void => {
  writeJob(cwd, job)
  index.add({ cwd, key: job.key, sessionKey: job.sessionKey })
}

/** Saves a job that has to be paid. A failure is only logged, since the run waits for the clip in any case. */
export const trySaveJob = (cwd: string, job: ClipJob, index: JobIndex): void => {
  try {
    saveJob(cwd, job, index)
  } catch (error) {
    console.error('[pelmoria] a clip job could not be saved', error)
  }
}

export const dropJob = (cwd: string, key: string): void => {
  const file = jobFile(cwd, key)
  if (file) rmSync(file, { force: true })
}

/** Removes the file and the index entry of a job that is over. */
export const forgetJob = (cwd: string, key: string, index: JobIndex): void => {
  try {
    dropJob(cwd, key)
    index.remove(cwd, key)
  } catch (error) {
    console.error('[pelmoria] a finished clip job could not be removed', error) // the next start tries again
  }
}
