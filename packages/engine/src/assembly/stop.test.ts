/*
 * Checks that stopping an engine ends what it set in motion, at two awkward moments: while a turn
 * and several lookups hang, and while the start is still running. Outside programs leave a growing
 * trace file as their sign of life, and the fake clock counts what still waits on it. The first
 * test then opens a second engine on the same data folder to see that the messages survived.
 */
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { openEngine } from '../../testing/open-engine'
import { OutsideTools, testWithTools } from '../../testing/outside-tools'
import { ScriptedAgent } from '../../testing/scripted-agent'
import { scriptedGemini } from '../../testing/scripted-gemini'
import { stillGrows } from '../../testing/still-grows'
import { teamNetwork } from '../../testing/team-network'
import { tempFolder } from '../../testing/temp-db'

/**
 * Adds a dot every 50 ms until it is killed, so a file that no longer grows means that the process
 * is gone.
 */
const HANGS = 'while :; do echo . >> "$TOOLS/trace"; sleep 0.05; done'

testWithTools(
  'an end in the middle of a turn and of every lookup leaves nothing at work and no word lost',
  async () => {
    const tools = new OutsideTools({ git: HANGS, gh: HANGS })
    const [{ places, calls, daemon }] = await teamNetwork({ fail: { who: 'silent' } })
    const geminiHome = tempFolder()
    const dataDir = tempFolder()
    const open = () =>
      openEngine(dataDir, {
        network: places,
        codexLaunch: () => 'not-installed',
        geminiLaunch: () => scriptedGemini(geminiHome, {}),
        startChild: () => new ScriptedAgent(),
      })
    const said = async ({ call }: ReturnType<typeof open>) =>
      (await call('zun.history', {})).messages.map(({ text }) => text)

    const engine = open()
    await engine.start()
    const { call } = engine
    await call('project.add', { dir: tempFolder() })
    await call('zun.send', { text: '메뉴를 써 줘' })
    await call('zun.send', { text: '그리고 가격도' })
    // Not awaited here, because these calls hang until the stop. `allSettled` accepts that they
    // may then fail.
    const lookups = Promise.allSettled([
      call('providers.status', {}),
      call('network.status', {}),
      call('github.status', {}),
    ])
    const traces = [path.join(tools.folder, 'trace'), path.join(geminiHome, 'trace')]
    // Stopping earlier could pass for the wrong reason, with the programs not yet running.
    await vi.waitFor(async () => {
      expect(await Promise.all(traces.map(stillGrows))).toEqual([true, true])
      expect(calls.map(({ op }) => op)).toContain('who')
    }, 10_000)

    const events = vi.fn()
    await engine.stop()
    // Listens only from here on, so that it would catch an event sent by a lookup that ends late.
    engine.onEvent(events)
    await lookups
    expect(await Promise.all(traces.map(stillGrows))).toEqual([false, false])
    expect(daemon.connections.size).toBe(0)
    expect(events).not.toHaveBeenCalled()
    expect(await said(open())).toEqual(['메뉴를 써 줘', '그리고 가격도'])
  },
)

test('an end in the middle of the start leaves nothing that starts later', async () => {
  const clock = new FakeClock()
  const engine = openEngine(tempFolder(), { clock, startChild: () => new ScriptedAgent() })
  // Deliberately not awaited: the stop has to overtake the start, which then skips its remaining
  // steps.
  const starting = engine.start()
  await engine.stop()
  await starting
  expect(clock.waiting).toBe(0)
})
