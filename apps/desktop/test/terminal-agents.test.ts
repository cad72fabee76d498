// The engine's terminals with a real shell and the real agent programs.
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Approval, ProviderId } from '@pelmoria/contract'
import { openEngine } from '@pelmoria/engine/testing/open-engine'
import { realPrograms } from '@pelmoria/engine/testing/real-programs'
import { testWith } from '@pelmoria/engine/testing/test-with'
import type { ModelServer, Piece } from '@pelmoria/stand-ins/model'
import { expect, vi } from 'vitest'
import { spawnPty } from '../src/main/platform'

const test = testWith('/bin/bash', '/proc')

const TOOL = 'mcp__pelmoria-terminal__terminal_'
const line = (text: string) => ({ tool: `${TOOL}type`, input: { text, enter: true } })

/** A conversation in mode "ask" whose agent makes these calls; the person approves every card. */
const setUp = async (provider: ProviderId, calls: (model: ModelServer) => Piece[]) => {
  const { root, model, programs } = await realPrograms(
    ({ results }) => calls(model)[results.length] ?? 'Done.',
  )
  const dir = path.join(root, 'shop')
  mkdirSync(dir)
  writeFileSync(path.join(dir, '메뉴.md'), '')
  const pids: number[] = []
  const engine = openEngine(root, {
    ...programs,
    async spawnPty(_program, _args, options) {
      const pty = await spawnPty('/bin/bash', ['--norc'], {
        ...options,
        env: { ...options.env, LC_ALL: 'C.UTF-8', HISTFILE: '' },
      })
      pids.push(pty.pid)
      return pty
    },
  })
  const cards: Approval[] = []
  let output = ''
  engine.onEvent((event) => {
    if (event.type === 'terminal.data') output += event.data
    if (event.type !== 'approval.requested') return
    cards.push(event.approval)
    setImmediate(() => engine.call('approval.decide', { id: event.approval.id, decision: 'approve' }))
  })
  await engine.start()
  await engine.call('approval.setMode', { mode: 'ask' })
  const { project } = await engine.call('project.add', { dir })
  const { key } = (await engine.call('session.create', { projectId: project.id })).session
  await engine.call('session.setProvider', { key, provider })

  /** Runs a turn. Returns the summaries of its approval cards. */
  const turn = async () => {
    await engine.call('session.send', { key, text: 'go' })
    const last = async () => (await engine.call('session.history', { key })).messages.at(-1)?.text
    await expect.poll(last).toBe('Done.')
    return cards.map(({ summary }) => summary)
  }
  const shows = (text: string) => vi.waitFor(() => expect(output).toContain(text), 20_000)
  return { engine, key, project, pids, turn, shows }
}

test('Claude’s harmless line runs unasked; an unfinished line and the line after it make cards', async () => {
  const { turn, shows } = await setUp('claude', () => [
    line('ls'),
    { tool: `${TOOL}read`, input: {} },
    { tool: `${TOOL}type`, input: { text: 'echo $((6 * 7))-' } },
    line('ls'),
  ])
  expect(await turn()).toEqual([
    '터미널에 입력하기\necho $((6 * 7))-',
    '터미널에 입력하고 Enter 누르기\n쓰다 만 줄이 있어요 — 그 뒤에 이어져요\nls⏎',
  ])
  await shows('메뉴.md')
  await shows('42-ls')
})

test('a key’s path is seen from the folder to which the person has gone', async () => {
  const { engine, key, turn, shows } = await setUp('claude', () => [
    line('ls'),
    line('file .pelmoria/keys/none'),
  ])
  await engine.call('terminal.run', { sessionKey: key, code: 'cd; echo at-$((1 + 1))' })
  await shows('at-2')
  expect(await turn()).toEqual([expect.stringContaining('.pelmoria/keys')])
})

test('a harmless line makes a card when a pager would read it, also one that is not up yet', async () => {
  const { engine, key, turn, shows } = await setUp('claude', () => [
    line('git status'),
    line('pwd ! touch x'),
  ])
  const slowPager = 'git() { read -t 0.3; cat; }; echo at-$((1 + 1))'
  await engine.call('terminal.run', { sessionKey: key, code: slowPager })
  await shows('at-2')
  expect(await turn()).toEqual([expect.stringContaining('pwd ! touch x')])
})

test('a later child cannot reach a terminal through an inherited descriptor', async () => {
  const { engine, key } = await setUp('claude', () => [])
  await engine.call('terminal.open', { sessionKey: key, cols: 80, rows: 24 })
  expect(execFileSync('ls', ['-l', '/proc/self/fd/'], { encoding: 'utf8' })).not.toContain('ptmx')
})

test('every call of Codex makes a card', async () => {
  const { turn, shows } = await setUp('codex', (model) => {
    const server = /mcp__pelmoria_terminal_\w{6}/.exec(JSON.stringify(model.codexRequests.at(-1)))?.[0]
    return [
      { tool: 'tool_search', input: { query: 'terminal' } },
      { ...line('ls'), tool: `${server}.terminal_type` },
      { tool: `${server}.terminal_read`, input: {} },
    ]
  })
  expect(await turn()).toEqual(['터미널에 입력하고 Enter 누르기\nls⏎', '터미널 화면 읽기 · 최근 200줄'])
  await shows('메뉴.md')
})

test('a turn goes on after its shell was killed; shells end with their project and with the engine', async () => {
  const { engine, key, project, pids, turn, shows } = await setUp('claude', () => [line('kill -9 $$')])
  await turn()
  await shows('[셸이 끝났어요 · 코드 137]')

  const open = (sessionKey: string) => engine.call('terminal.open', { sessionKey, cols: 80, rows: 24 })
  const isAlive = (shell: number) => existsSync(`/proc/${pids[shell]}`)
  await open(key)
  await open((await engine.call('zun.history', {})).key)
  await engine.call('project.remove', { id: project.id })
  await expect.poll(() => isAlive(1)).toBe(false)
  await expect(open(key)).rejects.toThrow('대화를 찾을 수 없어요')
  expect(isAlive(2)).toBe(true)
  await engine.stop()
  expect(isAlive(2)).toBe(false)
})
