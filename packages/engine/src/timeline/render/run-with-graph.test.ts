/*
 * Runs `runWithGraph` against a fake ffmpeg that records its argument lists, so no film is
 * rendered. `commandsFor` builds a graph of equal inputs and returns the commands that were tried,
 * and the tests vary the input count, free memory, platform and path length to reach each branch.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import type { FfmpegRunner } from '../../image'
import { commandLength, runWithGraph } from './run-with-graph'

const GB = 1e9

/** Runs a graph with this number of inputs of 100 MB each on a fake ffmpeg, and returns its command lines. */
const commandsFor = async (
  inputs: number,
  { old = false, free = 100 * GB, platform = 'linux' as NodeJS.Platform, name = 'a.mp4' } = {},
): Promise<string[][]> => {
  const commands: string[][] = []
  const ffmpeg: FfmpegRunner = {
    path: 'ffmpeg',
    run: async (args) => {
      commands.push([...args])
      // An old program fails on the new option with the exact message that `runWithGraph` looks
      // for; other wording would not trigger the second try.
      const refused = old && args.includes('-/filter_complex')
      return refused ? { code: 1, stderr: `Unrecognized option '/filter_complex'.` } : { code: 0, stderr: '' }
    },
  }
  const input = { path: name, options: [], memory: GB / 10 }
  const graph = { inputs: Array(inputs).fill(input), graph: 'null[a]', video: '[a]', audio: '' }
  const dir = tempFolder()
  await runWithGraph(
    ffmpeg,
    graph,
    { dir, more: ';[a]null[b]', output: ['out'] },
    { signal: new AbortController().signal, platform, freeMemory: () => free },
  )
  expect(readFileSync(`${dir}/graph.txt`, 'utf8')).toBe('null[a];[a]null[b]')
  // Drops the graph file's path, which differs with each temporary folder.
  return commands.map((args) => args.filter((arg) => !arg.startsWith(dir)))
}

const TOO_MANY = /^클립이 너무 많아서/

test('the filters come from a file, by the option that the program knows', async () => {
  const start = ['-hide_banner', '-loglevel', 'error', '-y', '-i', 'a.mp4']
  expect(await commandsFor(1)).toEqual([[...start, '-/filter_complex', 'out']])
  expect(await commandsFor(1, { old: true })).toEqual([
    [...start, '-/filter_complex', 'out'],
    [...start, '-filter_complex_script', 'out'],
  ])
})

test('many inputs get one thread each, and are refused where they do not fit', async () => {
  const [[...args] = []] = await commandsFor(11)
  expect(args.filter((arg) => arg === '-threads')).toHaveLength(11)
  expect(args).toContain('-filter_complex_threads')
  // Eleven inputs need 300 MB + 11 × 100 MB = 1.4 GB, more than the 1 GB that is free. Ten would
  // need 1.3 GB, but memory is not decisive up to ten.
  await expect(commandsFor(11, { free: GB })).rejects.toThrow(TOO_MANY)
  expect(await commandsFor(10, { free: GB })).toHaveLength(1)

  const name = 'x'.repeat(3200)
  // (6 + 3) + (3200 + 3) = 3212. Ten such paths alone take 32,030 characters, above the Windows
  // limit of 32,000.
  expect(commandLength('ffmpeg', [name])).toBe(3212)
  await expect(commandsFor(10, { platform: 'win32', name })).rejects.toThrow(TOO_MANY)
  expect(await commandsFor(10, { name })).toHaveLength(1)
})
