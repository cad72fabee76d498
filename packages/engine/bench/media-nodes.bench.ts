/*
 * Measures what the graph adds to a video cut, by comparing a run of a small graph with the bare
 * ffmpeg steps. Loading the module generates a test clip that both sides read. One side runs the
 * input and trim nodes through the engine's run code, the other calls the ffmpeg helpers directly.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { FlowGraph } from '@pelmoria/contract'
import { ffmpegAt } from '../src/image/ffmpeg/ffmpeg-at'
import { make } from '../src/image/ffmpeg/make'
import { posterArgs, trimArgs } from '../src/image/ffmpeg/media-args'
import { isHeldAt, probe } from '../src/image/ffmpeg/probe'
import { startRun } from '../src/image/run/start-run'
import { runFfmpeg } from '../testing/clips'
import { runPc } from '../testing/run-pc'

const cwd = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(cwd, { recursive: true, force: true }))

const clip = path.join(cwd, 'clip.mp4')
// The clip is generated, so the benchmark needs no video of its own. Four seconds at 30 frames
// make 120 frames, and the cut from second 1 to 3 lies well inside.
runFfmpeg('-f', 'lavfi', '-i', 'testsrc2=size=1280x720:rate=30:duration=4', '-pix_fmt', 'yuv420p', clip)

const graph: FlowGraph = {
  nodes: [
    { id: 'clip', kind: 'video_input', params: { path: 'clip.mp4' }, where: 'local' },
    { id: 'cut', kind: 'trim', params: { start: 1, end: 3 }, where: 'local' },
  ],
  edges: [{ from: 'clip', to: 'cut', port: 'video', type: 'video' }],
}

const ffmpeg = ffmpegAt('ffmpeg')

const pc = runPc({ ffmpeg: () => ffmpeg })

const cutInGraph = async (): Promise<void> => {
  // `force` names the cut, so that later runs make it again and do not take the kept result of the
  // first.
  const { done } = startRun(
    {
      ...{ id: 'run', sessionKey: null, cwd, name: 'g', graph, force: ['cut'], by: 'ai', estimateUsd: 0 },
      prices: new Map(),
      credited: new Set(),
    },
    pc,
  )
  const { status, nodes } = await done
  if (status !== 'done') throw new Error(nodes.cut?.error)
}

const cutWithFfmpeg = async (): Promise<void> => {
  // Nothing aborts this controller; it only supplies the signal that the helpers take.
  const { signal } = new AbortController()
  const out = path.join(cwd, 'bare.mp4')
  // Looks at both ends of the cut, seconds 1 and 3, at the same time. The steps after it run in
  // order, since the probe and the poster read the file that the trim writes.
  await Promise.all([1, 3].map((cut) => isHeldAt(ffmpeg, clip, cut, signal)))
  await make(ffmpeg, 'trim', trimArgs(clip, 1, 2), out, signal)
  await probe(ffmpeg, out, signal)
  await make(ffmpeg, 'poster', posterArgs(out), path.join(cwd, 'bare.jpg'), signal)
}

export default {
  'a cut in a graph, against its ffmpeg commands': { aim: 1.1, run: cutInGraph, against: cutWithFfmpeg },
}
