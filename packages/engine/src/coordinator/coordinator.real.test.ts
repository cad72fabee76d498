/*
 * Plays one coordinator conversation end to end, with the agent's replies scripted by the prompt
 * they answer. The boss's turn starts a thread that finishes, one that fails and one that stops at
 * an approval card, then waits at a card of its own. The test answers the two cards in a fixed
 * order, so the ends reach the boss in two batches whose memos can be counted.
 */
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { realClaude } from '../../testing/real-claude'

const TOOL = 'mcp__pelmoria-coordinator__thread_'
const start = (title: string, project?: string) => ({
  tool: `${TOOL}start`,
  input: { title, task: `task: ${title}`, project },
})
const touch = (file: string) => ({ tool: 'Bash', input: { command: `touch ${file}` } })

test('the real agent starts three threads in two projects and hears of each once', async () => {
  const { root, startChild } = await realClaude({
    'task: works': ['It works.'],
    'task: fails': [{ status: 400, error: 'no such thing' }],
    'task: asks': [touch('thread'), 'It was allowed.'],
    '[조율 메모': [{ tool: `${TOOL}list`, input: {} }, 'Heard.'],
    // The coordinator waits for its own approval card, so it stays busy until the test answers that.
    'split it': [start('works'), start('fails', 'site'), start('asks'), touch('boss'), 'Started.'],
  })
  const { call } = openEngine(root, { startChild })
  const addProject = async (name: string) => {
    mkdirSync(path.join(root, name))
    return (await call('project.add', { dir: path.join(root, name) })).project.id
  }
  const [shop, site] = [await addProject('shop'), await addProject('site')]
  await call('approval.setMode', { mode: 'ask' })
  const { key } = (await call('session.create', { projectId: shop })).session
  await call('session.send', { key, text: 'split it', projects: [site] })

  const until = <Result>(check: () => Promise<Result>) => vi.waitFor(check, 50_000)
  const threads = async () => (await call('session.threads', { key })).threads
  const said = async (pattern: RegExp) =>
    (await call('session.history', { key })).messages
      .map(({ text }) => text)
      .filter((text) => pattern.test(text))
  // Looks the card up again on each try. While there is none yet, the empty id cannot give `ok:
  // true`, so the wait goes on.
  const approveIn = (key: string) =>
    until(async () => {
      const [card] = (await call('session.history', { key })).approvals
      expect(await call('approval.decide', { id: card?.id ?? '', decision: 'approve' })).toEqual({ ok: true })
    })

  // The threads are matched in the order in which the boss started them.
  await until(async () =>
    expect(await threads()).toMatchObject([
      { state: 'done', projectId: shop },
      { state: 'failed', projectId: site },
      { state: 'waiting', projectId: shop, asking: 1 },
    ]),
  )
  await approveIn(key)
  await until(async () => expect(await said(/^Heard/)).toHaveLength(1))
  // Two threads ended while the boss was busy, yet one memo covers both.
  expect(await said(/^\[조율 메모/)).toHaveLength(1)

  // Index 2 is `asks`, still held at its own card.
  await approveIn((await threads())[2]?.key ?? '')
  await until(async () => expect(await said(/^Heard/)).toHaveLength(2))
  // Sorted, because `works` and `fails` run side by side and may end in either order.
  expect((await said(/^스레드 (끝남|실패|멈춤)/)).sort()).toEqual([
    '스레드 끝남 — asks',
    '스레드 끝남 — works',
    '스레드 실패 — fails',
  ])
}, 120_000)
