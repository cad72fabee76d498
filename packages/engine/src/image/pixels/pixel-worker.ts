// The program of a worker thread, which runs one job at a time. No job may import the engine's core, which would load
// the database module.
import { parentPort } from 'node:worker_threads'
import { buffersIn } from './buffers-in'
import { PIXEL_JOBS, type PixelJobName } from './pixel-jobs'

export interface PixelTask {
  name: PixelJobName
  input: unknown
}

export type PixelAnswer = { output: unknown } | { error: string }

const answer = async ({ name, input }: PixelTask): Promise<PixelAnswer> => {
  try {
    const job: (given: never) => unknown = PIXEL_JOBS[name]
    return { output: await job(input as never) }
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) }
  }
}

parentPort?.on('message', async (task: PixelTask) => {
  const answered = await answer(task)
  parentPort?.postMessage(answered, buffersIn(answered))
})
