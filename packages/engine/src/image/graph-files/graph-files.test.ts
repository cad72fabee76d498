/*
 * Exercises the naming, listing, reading and saving of graphs on real files in temporary folders.
 * Tests that touch the disk start from a conversation folder without an image folder, which the
 * first successful writeGraph creates. Versions are told apart by updatedAt, so results of earlier
 * writes serve as the base of later ones.
 */
import { mkdirSync, readFileSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { listGraphs, readGraph, writeGraph } from './graph-files'
import { graphName } from './graph-name'

const graph = (text: string) => ({ nodes: [{ id: 'p', kind: 'prompt', params: { text } }] })

/** A conversation's folder, and the path of a file in its image folder. */
const conversation = () => {
  const cwd = tempFolder()
  // This only builds a path: the image folder must exist before a test writes to it directly.
  return { cwd, at: (name: string) => path.join(cwd, '.pelmoria/image', name) }
}

// "𠮷" takes two UTF-16 units, so 80 of them pass only if the length is counted in code points. "x
// .json" fails because a blank is left at the end once the suffix is gone.
it.each([
  [' my graph 2.JSON ', 'my graph 2'],
  ['고양이-1.2_x', '고양이-1.2_x'],
  ['𠮷'.repeat(80), '𠮷'.repeat(80)],
  ['a'.repeat(81), undefined],
  ['a..b', undefined],
  ['.hidden', undefined],
  ['x.', undefined],
  ['x .json', undefined],
  ['Con', undefined],
  ['LPT1.txt', undefined],
  ['a/b', undefined],
  ['.json', undefined],
  [7, undefined],
])('reads the name %j as %j', (raw, name) => expect(graphName(raw)).toBe(name))

it('lists the latest 40 in natural order, with those that cannot be read as graphs', async () => {
  const { cwd, at } = conversation()
  expect(await listGraphs(cwd)).toEqual([])
  for (let i = 41; i > 0; i--) {
    writeGraph(cwd, `g${i}`, graph('x'), 'create')
    // The modification time is i seconds after 1970, so g41 is the newest of these although it was
    // written first. The files below keep the current time and are newer still.
    utimesSync(at(`g${i}.json`), i, i)
  }
  writeFileSync(at('a.json'), '[]')
  writeFileSync(at('b.json'), '{')
  // The expected error is "too big", not "not JSON": the size decides before anything is parsed.
  writeFileSync(at('c.json'), ' '.repeat(262_145))
  // A device name is no valid graph name, so this file is dropped before the limit and takes no
  // place.
  writeFileSync(at('con.json'), '[]')
  mkdirSync(at('d.json'))
  // The entries a, b, c and d take 4 of the 40 places, which leaves 36 for g41 down to g6.
  const listed = await listGraphs(cwd)
  expect(listed.slice(0, 3).map(({ name, graph, error }) => [name, graph, error])).toEqual([
    ['a', null, 'the graph must be an object { title?, nodes, edges }'],
    ['b', null, 'not JSON'],
    ['c', null, 'too big'],
  ])
  // The folder "d.json" counts as one of the 40 entries.
  expect(listed.slice(3).map(({ name }) => name)).toEqual(Array.from({ length: 36 }, (_, i) => `g${i + 6}`))
})

it('writes by the rules of each mode', () => {
  const { cwd, at } = conversation()
  expect(() => writeGraph(cwd, 'a/b', graph('1'), 'create')).toThrow('그래프 이름으로 쓸 수 없어요')
  expect(() => writeGraph(cwd, 'a', {}, 'create')).toThrow('invalid graph: nodes must be a non-empty array')
  expect(() => writeGraph(cwd, 'a', graph('1'), 'replace')).toThrow('no graph named "a"')
  const first = writeGraph(cwd, 'a', graph('1'), {}).graph
  expect(() => writeGraph(cwd, 'a', graph('2'), 'create')).toThrow('a graph named "a" already exists')
  // Without a base, any stored version is a conflict, and the caller gets that version back.
  expect(writeGraph(cwd, 'a', graph('2'), {})).toEqual({ graph: first, conflict: true })

  const second = writeGraph(cwd, 'a', graph('2'), { base: first.updatedAt }).graph
  // The version must grow even if both writes fall within one millisecond, or a stale base would
  // pass as current.
  expect(second.updatedAt).toBeGreaterThan(first.updatedAt)
  expect(readGraph(cwd, 'a.json')).toEqual(second)
  expect(writeGraph(cwd, 'a', graph('3'), { base: first.updatedAt })).toEqual({
    graph: second,
    conflict: true,
  })
  writeGraph(cwd, 'a', graph('3'), 'replace')
  expect(readFileSync(at('a.json'), 'utf8')).toContain('{\n  "nodes": [\n')

  // A broken file still counts as a stored version: it conflicts with a save without base, but
  // "replace" may overwrite it.
  writeFileSync(at('broken.json'), '{')
  expect(writeGraph(cwd, 'broken', graph('1'), {}).conflict).toBe(true)
  expect(writeGraph(cwd, 'broken', graph('1'), 'replace').graph.graph).not.toBeNull()
})

it('keeps a graph readable that indentation would make too big', () => {
  // With short lines, most of the indented text is white space.
  const points = Array.from({ length: 30_000 }, () => 1)
  // Indented, each number takes a line of 13 bytes, about 390,000 in all; compact, it takes 2
  // bytes, about 60,000.
  const crop = { id: 'c', kind: 'crop', params: { aspect: '1:1', x: points } }
  const big = {
    nodes: [{ id: 'i', kind: 'input', params: { path: 'a.png' } }, crop],
    edges: [{ from: 'i', to: 'c', port: 'image' }],
  }
  const { cwd } = conversation()
  const saved = writeGraph(cwd, 'big', big, 'create').graph
  expect(saved.graph?.nodes[1]?.params).toEqual(crop.params)
})

it('never follows a link and never replaces what is no plain file', async () => {
  const { cwd, at } = conversation()
  // A folder has taken the file's name, so there is an entry but no graph to read.
  mkdirSync(at('taken.json'), { recursive: true })
  expect(() => writeGraph(cwd, 'taken', graph('1'), 'create')).toThrow(
    '이 이름의 파일을 읽을 수 없어서 쓰지 않았어요',
  )
  rmSync(path.join(cwd, '.pelmoria'), { recursive: true })

  const elsewhere = tempFolder()
  // The link's target holds a valid graph, so the empty results below show that the link was
  // refused, not that nothing was there.
  writeGraph(elsewhere, 'a', graph('1'), 'create')
  symlinkSync(path.join(elsewhere, '.pelmoria'), path.join(cwd, '.pelmoria'))
  expect(await listGraphs(cwd)).toEqual([])
  expect(readGraph(cwd, 'a')).toBeUndefined()
  expect(() => writeGraph(cwd, 'b', graph('1'), 'create')).toThrow(
    '이미지 폴더(.pelmoria/image)가 링크라서 쓰지 않았어요',
  )
  expect(() => writeGraph(path.join(cwd, 'gone'), 'b', graph('1'), 'create')).toThrow(
    '이 대화의 폴더가 없어요',
  )
})
