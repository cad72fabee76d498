// The program of a worker thread that does one job at a time. No job may import the engine's core, which would load the
// database module.
import { parentPort } from 'node:worker_threads'
import { PIXEL_JOBS, type PixelJobName } from './pixel-jobs'

export interface PixelTask {
  name: PixelJobName
  input: unknown
}

export type PixelAnswer = { output: unknown } | { error: string }

/** The memory of encoded pictures, which moves to the engine instead of being copied. Small ones share theirs. */
const buffersIn = (value: unknown): ArrayBuffer[] => {
  if (ArrayBuffer.isView(value)) {
    return value.buffer instanceof ArrayBuffer && value.byteLength === value.buffer.byteLength
      ? [value.buffer]
      : []
  }
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(buffersIn) : []
}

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
