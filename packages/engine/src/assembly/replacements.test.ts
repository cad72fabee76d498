/*
 * Checks that parts of the engine can be swapped one at a time through the second argument of
 * `openEngine`. The fakes return distinguishable values, such as two different version numbers, so
 * a result shows which replacement produced it. The last test covers a replacement that fails, and
 * reads the engine's own event log afterwards.
 */
import { existsSync } from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { openEngine } from '../../testing/open-engine'
import { ScriptedAgent } from '../../testing/scripted-agent'
import { tempFolder } from '../../testing/temp-db'
import { openDb } from '../core'
import type { Runner } from '../harness'

const runner = (version: string) => vi.fn<Runner>(async () => ({ code: 0, stdout: version, stderr: '' }))

test('the harness and the setup each run their programs through their own replacement', async () => {
  const dataDir = tempFolder()
  const { call } = openEngine(dataDir, {
    claudePath: path.join(dataDir, 'claude'),
    toolRun: runner('1.0.0'),
    setupRun: runner('2.0.0'),
    // Stands for a person who is signed out, which the setup reports as `needed`.
    ownLogin: async () => false,
  })
  expect((await call('harness.status', {})).uv.version).toBe('1.0.0')
  const { items, login } = await call('setup.status', {})
  expect([items.find(({ tool }) => tool === 'uv')?.version, login]).toEqual(['2.0.0', 'needed'])
  expect(existsSync(path.join(dataDir, 'checks'))).toBe(true)
})

test.each([
  [async () => ({ ok: true, on: true }) as const, true],
  [null, false],
])('the code judge is replaced or turned off by itself', async (codeJudge, on) => {
  const clock = new FakeClock()
  const startChild = vi.fn(() => new ScriptedAgent())
  // With no `agentJobs`, the outcome rests on `codeJudge`: the function says yes and code mode is
  // on, while null leaves it off.
  const { call } = openEngine(tempFolder(), { clock, startChild, codeJudge, agentJobs: undefined })
  const { project } = await call('project.add', { dir: tempFolder() })
  const { key } = (await call('session.create', { projectId: project.id })).session
  await call('session.send', { key, text: '버그를 고쳐 줘' })
  await clock.advance(0)
  expect(startChild).toHaveBeenCalledOnce()
  expect((await call('session.list', { projectId: project.id })).sessions[0]?.codeMode.on).toBe(on)
})

test('the gateway is started once, and the engine starts without one that fails', async () => {
  const dataDir = tempFolder()
  const startGateway = vi.fn(() => Promise.reject(new Error('no port')))
  const engine = openEngine(dataDir, { startGateway, startChild: () => new ScriptedAgent() })
  // Must resolve although the gateway cannot start.
  await engine.start()
  await expect(engine.gateway()).rejects.toThrow('no port')
  expect(startGateway).toHaveBeenCalledOnce()
  await engine.stop()

  // Stopping has closed the engine's database, so the log is read through a new connection. A
  // single entry shows that the failure was recorded once.
  const db = openDb(path.join(dataDir, 'engine.db'))
  const failures = db.prepare("SELECT detail FROM events WHERE kind = 'gateway.failed'").pluck().all()
  db.close()
  expect(failures).toEqual(['{"error":"Error: no port"}'])
})
