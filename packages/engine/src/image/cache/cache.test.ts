/*
 * Runs the result cache on real temporary folders: storing files, reading them back through the
 * manifest, resolving names to paths and computing the key of a node's work. The order under test
 * is keep, writeManifest, then makePreviews, because results count as stored only once the
 * manifest exists. The key is also pinned to a fixed hash.
 */
import { appendFileSync, mkdirSync, readdirSync, renameSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { FlowNode } from '@pelmoria/contract'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { type NodeInputs, textValue } from '../flow/flow-value'
import type { MediaBytes } from '../flow/media-bytes'
import { cacheKey } from './cache-key'
import { readManifest } from './read-manifest'
import { relOf, resultPath } from './result-path'
import { ResultStore } from './result-store'

/**
 * 40 hex digits, the length that cacheKey returns.
 */
const KEY = 'a1'.repeat(20)
/**
 * With latin1 each character becomes one byte, so \x89 stays the single byte that a PNG starts
 * with.
 */
const media = (mediaType: string, head: string): MediaBytes => ({
  mediaType,
  data: Buffer.from(head, 'latin1'),
})
const png = media('image/png', '\x89PNG\r\n\x1a\n')
const mp3 = media('audio/mpeg', 'ID3 sound')

const storeIn = (cwd: string) =>
  new ResultStore({ cwd, key: KEY, graphName: 'my graph', preview: async () => new Uint8Array([1]) })

it('serves the results of the same work while every file is as it was', async () => {
  const cwd = tempFolder()
  const store = storeIn(cwd)
  // Two calls on one store share its batch and counter, so the files are numbered 0, 1 and 2.
  const kept = [...(await store.keep([png, mp3])), ...(await store.keep([png]))]
  expect(await readManifest(cwd, KEY)).toBeUndefined()
  await store.writeManifest(0.04, 1)
  expect(await readManifest(cwd, KEY)).toEqual(kept)
  await store.makePreviews()

  // The batch is 4 random bytes, written as 8 hex digits, and differs in each run.
  const names = kept.map((value) => relOf(cwd, value.path).replace(/-[0-9a-f]{8}-/, '-BATCH-'))
  expect(names).toEqual([0, 1, 2].map((n) => `results/${KEY}-BATCH-${n}.${n === 1 ? 'mp3' : 'png'}`))
  const all = readdirSync(path.join(cwd, '.pelmoria/image/results'))
  // Only the two pictures get a preview; the sound does not.
  expect(all.filter((name) => name.endsWith('.thumb.jpg'))).toHaveLength(2)
  // Three results, two previews and the manifest. A leftover temporary file would make it more.
  expect(all).toHaveLength(6)

  // One changed file is enough to drop the whole entry, since its hash no longer matches the
  // manifest.
  appendFileSync(kept[1]?.path ?? '', 'x')
  expect(await readManifest(cwd, KEY)).toBeUndefined()
})

// The last two rows fail for different reasons: "other.png" lacks the key as its prefix, while the
// other name has the prefix but contains "..".
it.each([
  ['no JSON', '{'],
  ['no files', '{"files":[]}'],
  ['a file of other work', JSON.stringify({ files: [{ file: 'results/other.png', hash: '' }] })],
  ['a path that leads away', JSON.stringify({ files: [{ file: `results/${KEY}-/../../a.json`, hash: '' }] })],
])('takes nothing from a manifest with %s', async (_, manifest) => {
  const cwd = tempFolder()
  // Creates the results folder; the next line replaces this manifest with the broken one.
  await storeIn(cwd).writeManifest(0, 0)
  writeFileSync(path.join(cwd, `.pelmoria/image/results/${KEY}.json`), manifest)
  expect(await readManifest(cwd, KEY)).toBeUndefined()
})

it('finds only plain files that lie among the results and outputs', async () => {
  const cwd = tempFolder()
  const store = storeIn(cwd)
  const [kept] = await store.keep([png])
  const saved = await store.save('고양이 1.png', png)
  const at = (name: string) => path.join(cwd, '.pelmoria/image', name)
  symlinkSync(kept?.path ?? '', at('results/link.png'))
  mkdirSync(at('results/folder'))
  writeFileSync(at('outputs/my graph/.hidden'), '')
  writeFileSync(at('runs.jsonl'), '')

  expect(resultPath(cwd, relOf(cwd, kept?.path ?? ''))).toBe(kept?.path)
  expect(resultPath(cwd, 'outputs/my graph/고양이 1.png')).toBe(saved.path)
  // Each entry breaks one rule, such as a link, a folder, a hidden name, an output outside a
  // graph's folder, a full path or a value that is no string.
  for (const file of [
    'results/link.png',
    'results/folder',
    'results/../runs.jsonl',
    'runs.jsonl',
    '/results/x',
    'outputs/my graph/.hidden',
    'outputs/my graph/gone.png',
    'outputs/고양이 1.png',
    saved.path,
    7,
  ]) {
    // The file is part of the comparison so that a failure shows which name got through.
    expect([file, resultPath(cwd, file)]).toEqual([file, undefined])
  }

  // With the outputs folder itself a link, neither reading nor saving may follow it.
  renameSync(at('outputs'), at('elsewhere'))
  symlinkSync(at('elsewhere'), at('outputs'))
  expect(resultPath(cwd, 'outputs/my graph/고양이 1.png')).toBeUndefined()
  await expect(storeIn(cwd).save('b.png', png)).rejects.toThrow('링크라서')
})

it('names work by what it does, whatever the order of its keys', () => {
  const node = (params: FlowNode['params'], more: Partial<FlowNode> = {}): FlowNode => ({
    id: 'a',
    kind: 'resize',
    where: 'local',
    params,
    ...more,
  })
  const inputs: NodeInputs = { b: [textValue('1'), textValue('2')], a: [] }
  const key = cacheKey(node({ width: 1, box: { y: [2, 1], x: null } }), inputs)
  // A fixed hash: if this changes, people's stored results are no longer found.
  expect(key).toBe('12d93f7135a506bd66ff7775deec768b12dac124')
  // Key order, the node's id and where it runs leave the key unchanged.
  expect(
    cacheKey(node({ box: { x: null, y: [2, 1] }, width: 1 }, { id: 'z', where: 'x' }), {
      a: [],
      b: inputs.b ?? [],
    }),
  ).toBe(key)
  // Each differs from the first in one respect: the order within a list, a missing port instead of
  // an empty one, a salt, a model.
  const others = [
    cacheKey(node({ width: 1, box: { y: [1, 2], x: null } }), inputs),
    cacheKey(node({ width: 1, box: { y: [2, 1], x: null } }), { b: inputs.b ?? [] }),
    cacheKey(node({ width: 1, box: { y: [2, 1], x: null } }), inputs, 'salt'),
    cacheKey(node({ width: 1, box: { y: [2, 1], x: null } }, { model: 'm' }), inputs),
  ]
  expect(new Set([key, ...others]).size).toBe(5)
})
