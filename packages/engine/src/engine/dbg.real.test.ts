/*
 * Interrupts a Codex and a Gemini session at 24 different moments of a turn and expects each time
 * that it comes to rest. The turns alternate between a long answer and a tool call, and now and
 * then a plain turn follows on the same session. The timings are printed for a person to read;
 * only the return to rest is checked.
 */
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { openEngine } from '../testing/open-engine'
import { realPrograms } from '../testing/real-programs'

test.each(['codex', 'gemini'] as const)('stops at any moment: %s', { timeout: 300_000 }, async (provider) => {
  // The pause of 60 seconds outlasts the 30 that `rest` waits, so a long answer that is not really
  // interrupted fails the test.
  const { root, programs } = await realPrograms({
    'talk long': [['And so ', { pause: 60_000 }, 'on.']],
    'touch it': [provider === 'codex' ? { tool: 'exec_command', input: { cmd: 'touch made.txt' } } : { tool: 'run_shell_command', input: { command: 'touch made.txt' } }, 'ok'],
    'remember 7': ['I will.'],
  })
  const dir = path.join(root, 'site')
  mkdirSync(dir)
  const engine = openEngine(path.join(root, 'data'), programs)
  await engine.start()
  await engine.call('approval.setMode', { mode: 'ask' })
  const { project } = await engine.call('project.add', { dir })
  const { key } = (await engine.call('session.create', { projectId: project.id })).session
  await engine.call('session.setProvider', { key, provider })
  // At rest means idle and with no approval left open, so a question that outlives its interrupted
  // turn counts as a failure.
  const rest = () => vi.waitFor(async () => {
    const h = await engine.call('session.history', { key })
    expect([h.phase, h.approvals.length]).toEqual(['idle', 0])
    return h
  }, 30_000)
  for (let i = 0; i < 24; i++) {
    // The first twelve rounds wait 0 to 165 ms in steps of 15, the other twelve 0 to 1650 ms in
    // steps of 150; round 14 waits 2 * 150 = 300 ms.
    const delay = i < 12 ? i * 15 : (i - 12) * 150
    const text = i % 2 ? 'touch it' : 'talk long'
    const t = performance.now()
    await engine.call('session.send', { key, text })
    await sleep(delay)
    const t1 = performance.now()
    await engine.call('session.interrupt', { key })
    const t2 = performance.now()
    const h = await rest()
    console.log(provider, i, delay, text, 'interrupt', (t2 - t1).toFixed(), 'rest', (performance.now() - t2).toFixed(), h.messages.at(-1)?.role, h.messages.at(-1)?.text)
    // After rounds 5, 11, 17 and 23 an uninterrupted turn shows whether the session still answers.
    if (i % 6 === 5) {
      await engine.call('session.send', { key, text: 'remember 7' })
      const a = await rest()
      console.log('   after', a.messages.slice(-2).map((m) => `${m.role}: ${m.text}`).join(' | '))
    }
  }
})
