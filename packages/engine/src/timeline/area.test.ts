/*
 * Takes one timeline through the whole engine with real ffmpeg, from files on disk to a finished
 * film. It writes a graph's result, the log of graph runs and a timeline that names the graph's
 * node, then checks and exports the timeline by session key. Events are collected from the start,
 * because the export call returns before the film is made.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { EngineEvent } from '@pelmoria/contract'
import { expect, vi } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { tempFolder } from '../../testing/temp-db'
import { testWith } from '../../testing/test-with'
import { encodePng } from '../image/media/png'
import { solid } from '../image/pixels/composite'

testWith('ffmpeg')('the application makes a film of what a graph has made, however long ago', async () => {
  const dataDir = tempFolder()
  const engine = openEngine(dataDir)
  const events: EngineEvent[] = []
  engine.onEvent((event) => events.push(event))
  const { key: sessionKey } = await engine.call('zun.history', {})
  const folder = path.join(dataDir, 'assistant', '.pelmoria')
  mkdirSync(path.join(folder, 'image', 'results'), { recursive: true })
  mkdirSync(path.join(folder, 'timelines'))

  // The film has the same 64 by 16 size as this picture.
  const red = solid(64, 16, { r: 200, g: 0, b: 0, a: 255 })
  writeFileSync(path.join(folder, 'image/results/cup-1.png'), encodePng(red))
  const run = (graph: string, files: string[]) =>
    JSON.stringify({
      ...{ id: graph, graph, status: 'done', startedAt: 1, endedAt: 2, estimateUsd: 0, costUsd: 0, by: 'ai' },
      nodes: { cup: { state: 'done', costUsd: 0, files } },
    })
  // The wanted run comes first and 30 later runs of another graph follow it, so a lookup that
  // reads only the newest entries would miss it.
  const runs = [run('컵', ['results/cup-1.png']), ...Array(30).fill(run('other', ['results/gone.png']))]
  writeFileSync(path.join(folder, 'image/runs.jsonl'), `${runs.join('\n')}\n`)
  const film = {
    ...{ version: 1, fps: 25, width: 64, height: 16, media: { cup: { graph: '컵', node: 'cup' } } },
    tracks: [{ id: 'V', kind: 'video', clips: [{ id: 'v', media: 'cup', at: 0, in: 0, out: 0.2 }] }],
  }
  // The clip lasts 0.2 s at 25 fps, which is 5 frames and keeps the export short.
  writeFileSync(path.join(folder, 'timelines/film.json'), JSON.stringify(film))

  const name = 'film.json'
  const { sources } = await engine.call('timeline.check', { sessionKey, name })
  expect(sources.cup).toMatchObject({ kind: 'image', file: '.pelmoria/image/results/cup-1.png' })
  const { id } = await engine.call('timeline.export', { sessionKey, name })
  // The export is registered as running before the call returns, so this holds without waiting.
  expect(engine.workingAlone()).toBe(true)
  // Earlier events of the same export say "running"; findLast looks at the newest one on each
  // retry until it says "done".
  await vi.waitFor(() =>
    expect(events.findLast(({ type }) => type === 'timeline.export')).toMatchObject({
      ...{ sessionKey, export: { id, state: 'done', file: '.pelmoria/timelines/exports/film-1.mp4' } },
    }),
  )
  expect(engine.workingAlone()).toBe(false)
  // An unknown session key has no folder, so the call must reject.
  await expect(engine.call('timeline.check', { sessionKey: 'nobody', name })).rejects.toThrow()
})
