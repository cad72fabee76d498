/*
 * Measures how long the engine's thread is blocked while a large photo is doubled in size and
 * saved. The graph runs on this thread and is given a separate pixel worker for the heavy work. A
 * monitor of the event loop's delay watches the run, and its longest delay is the result.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import type { FlowGraph } from '@pelmoria/contract'
import { encodeJpeg } from '../src/image/media/jpeg'
import { startPixels } from '../src/image/pixels/start-pixels'
import { startRun } from '../src/image/run/start-run'
import { testPicture } from '../testing/pictures'
import { runPc } from '../testing/run-pc'

const cwd = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(cwd, { recursive: true, force: true }))

/**
 * The worker is loaded from a build folder, so `PELMORIA_BUILD` must be set before this module
 * loads. It is started once, serves the runs and is stopped by `close`.
 */
const pixels = startPixels(path.join(String(process.env.PELMORIA_BUILD), 'pixel-worker.mjs'))
export const close = () => pixels.stop()

// 4000 by 3000 pixels are the 12 megapixels; doubling both sides gives 48. The photo is encoded on
// this thread, but before the monitor is enabled.
writeFileSync(path.join(cwd, 'photo.jpg'), encodeJpeg(testPicture(4000, 3000), 90))

const graph: FlowGraph = {
  nodes: [
    { id: 'photo', kind: 'input', params: { path: 'photo.jpg' }, where: 'local' },
    { id: 'double', kind: 'upscale', params: {}, where: 'local' },
    { id: 'save', kind: 'output', params: { name: 'large' }, where: 'local' },
  ],
  edges: [
    { from: 'photo', to: 'double', port: 'image', type: 'image' },
    { from: 'double', to: 'save', port: 'image', type: 'image' },
  ],
}

const pc = runPc({ pixels })

/**
 * The longest time in milliseconds for which this thread is blocked while a graph doubles the photo's size and saves
 * it.
 */
const longestStall = async (): Promise<number> => {
  const stalls = monitorEventLoopDelay({ resolution: 1 })
  stalls.enable()
  // `force` names the upscaling, since a kept result from an earlier run would leave nothing heavy
  // to measure.
  const run = startRun(
    {
      ...{
        id: 'run',
        sessionKey: null,
        cwd,
        name: 'bench',
        graph,
        force: ['double'],
        by: 'person',
        estimateUsd: 0,
      },
      prices: new Map(),
      credited: new Set(),
    },
    pc,
  )
  const { status, nodes } = await run.done
  stalls.disable()
  // A run that failed early would show short stalls, so it must not count as a result.
  if (status !== 'done') throw new Error(JSON.stringify(nodes))
  // The monitor counts in nanoseconds: 50,000,000 become 50 ms, which is the aim.
  return stalls.max / 1e6
}

export default {
  'the longest stall of the engine while a 12-megapixel photo is doubled': { aim: 50, run: longestStall },
}
