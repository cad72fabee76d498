/*
 * Measures the cost of a light call, of opening and closing an engine on a large store, and of
 * reading the newest messages of a long conversation. Loading the module prepares three data
 * folders. The engine on `two` stays open for the calls, while `full` and `empty` are opened anew
 * for each run.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createEngine } from '../src/assembly/create-engine'
import type { Engine } from '../src/assembly/engine'
import { fillConversations } from '../testing/fill-conversations'

const root = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(root, { recursive: true, force: true }))

const open = (name: string): Engine =>
  createEngine({
    dataDir: path.join(root, name),
    pcId: 'pc',
    deps: { zunDir: path.join(root, 'assistant'), userConfigDir: path.join(root, 'login') },
  })

/** Creates a project with conversations of these lengths; returns their keys. */
const fill = async (name: string, lengths: number[]): Promise<string[]> => {
  const dir = path.join(root, `${name}-project`)
  mkdirSync(dir)
  const engine = open(name)
  const { project } = await engine.call('project.add', { dir })
  const keys: string[] = []
  for (const _ of lengths) {
    keys.push((await engine.call('session.create', { projectId: project.id })).session.key)
  }
  // The engine is stopped before the messages are written straight into its data folder, so the
  // two do not work on it at the same time.
  await engine.stop()

  // Keys and lengths belong together by position: for [10_000, 100] the first key gets 10,000
  // messages and the second 100.
  const filled = keys.map((key, index) => [key, lengths[index] ?? 0])
  fillConversations(path.join(root, name), Object.fromEntries(filled))
  return keys
}

// 200 conversations of 500 messages make the 100,000 of the measurement.
await fill('full', Array(200).fill(500))
// Opens this folder once beforehand, so that the first opening of a new folder is not part of the
// comparison.
await open('empty').stop()

const [long = '', short = ''] = await fill('two', [10_000, 100])
const two = open('two')

export default {
  '1,000 calls of a light method': {
    aim: 100,
    run: async () => {
      const begin = performance.now()
      for (let i = 0; i < 1000; i++) await two.call('approval.rules', {})
      return performance.now() - begin
    },
  },
  'engine made and closed on 100,000 messages, against none': {
    aim: 1.3,
    run: () => open('full').stop(),
    against: () => open('empty').stop(),
  },
  'newest 100 of 10,000 messages, against a conversation of just 100': {
    aim: 1.5,
    run: () => two.call('session.history', { key: long, limit: 100 }),
    against: () => two.call('session.history', { key: short, limit: 100 }),
  },
}
