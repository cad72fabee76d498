/*
 * Runs each record task in a worker thread of its own, or in the calling thread if no worker path
 * is given, and reads the secret key anew for each task.
 */
import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import type { PcJobServer } from '@pelmoria/engine'
import type { WireTask } from './wire-task'

/**
 * Packs, encrypts and decrypts the records that PCs exchange, in a worker thread. Without the worker's program this
 * blocks the engine.
 */
export const wireRunner = (
  secretKey: () => Uint8Array | undefined,
  workerPath: string | undefined,
): PcJobServer['wire'] => {
  const run = async (name: WireTask['name'], input: unknown): Promise<unknown> => {
    const key = secretKey()
    if (!key) throw new Error('host_key_not_ready')
    const task: WireTask = { name, input, secretKey: key }
    if (!workerPath) return (await import('./wire-task')).runWireTask(task)
    return runInWorker(workerPath, task)
  }
  return run as PcJobServer['wire']
}

const runInWorker = async (workerPath: string, task: WireTask): Promise<unknown> => {
  const { buffersIn } = await import('@pelmoria/engine/pc-jobs')
  // The input's buffers move to the worker without being copied, so the caller can no longer use
  // them.
  const worker = new Worker(workerPath, { workerData: task, transferList: buffersIn(task.input) })
  try {
    // Also rejects if the worker throws, so a failed task reaches the caller.
    const [output] = await once(worker, 'message')
    return output
  } finally {
    await worker.terminate()
  }
}
