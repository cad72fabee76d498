/*
 * Measures how long it takes to plan and run a graph whose results are already kept, next to
 * merely hashing the same files. The graph is a chain in which a photo passes through 30 resizes,
 * one after the other. Loading the module runs it once for real, and the photo and the resulting
 * pictures form the file list that both measurements share.
 */
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { FlowGraph } from '@pelmoria/contract'
import { fileSha256 } from '../src/core'
import { imageDir } from '../src/image/graph-files/image-folder'
import { encodePng } from '../src/image/media/png'
import { planRun } from '../src/image/run/plan-run'
import { startRun } from '../src/image/run/start-run'
import { testPicture } from '../testing/pictures'
import { runPc } from '../testing/run-pc'

const NODES = 30

const cwd = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(cwd, { recursive: true, force: true }))
writeFileSync(path.join(cwd, 'photo.png'), encodePng(testPicture(640, 480)))

const ids = Array.from({ length: NODES }, (_, i) => `size${i}`)
/**
 * The widths fall from 639 to 610, so no two nodes have the same parameters. The first resize has
 * no predecessor in `ids` and therefore takes the photo.
 */
const graph: FlowGraph = {
  nodes: [
    { id: 'photo', kind: 'input', params: { path: 'photo.png' }, where: 'local' },
    ...ids.map((id, i) => ({ id, kind: 'resize' as const, params: { width: 639 - i }, where: 'local' })),
  ],
  edges: ids.map((to, i) => ({ from: ids[i - 1] ?? 'photo', to, port: 'image', type: 'image' })),
}

const pc = runPc()

const run = async (wanted: 'done' | 'cached') => {
  const { done } = startRun(
    {
      ...{ id: 'run', sessionKey: null, cwd, name: 'g', graph, force: [], by: 'ai', estimateUsd: 0 },
      prices: new Map(),
      credited: new Set(),
    },
    pc,
  )
  const { nodes } = await done
  // Checking the state keeps the measurement meaningful: a node that was computed again would turn
  // it into a benchmark of resizing.
  if (ids.some((id) => nodes[id]?.state !== wanted)) throw new Error(`not every node is ${wanted}`)
  return ids.flatMap((id) => nodes[id]?.files ?? []).map((file) => path.join(imageDir(cwd), file))
}

const files = [path.join(cwd, 'photo.png'), ...(await run('done'))]

/**
 * Grows by one with each run, since setting the same time twice would leave the files looking
 * unchanged.
 */
let second = 1
const planAndRun = async () => {
  // Changes the modification times, so that the engine must hash every file again, as after a restart.
  for (const file of files) utimesSync(file, second, second)
  second += 1
  await planRun({ cwd, graph, models: [], hasKey: () => true })
  await run('cached')
}

const hashAll = async () => {
  for (const file of files) await fileSha256(file)
}

export default {
  [`a graph of ${NODES} kept results planned and run, against hashing them`]: {
    aim: 4,
    run: planAndRun,
    against: hashAll,
  },
}
