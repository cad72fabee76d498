import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { ApprovalMode } from '@pelmoria/contract'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { type ClassifyContext, classify } from './classify'
import { PcPaths } from './pc-paths'
import { SecretPaths } from './secret-paths'

/** A home folder with keys, and in it a project that has links out of it. */
const home = mkdtempSync(path.join(tmpdir(), 'pelmoria-'))
const cwd = path.join(home, 'project')

beforeAll(() => {
  const keys = path.join(home, '.pelmoria', 'keys')
  const elsewhere = path.join(home, 'elsewhere')
  for (const folder of [keys, path.join(home, '.ssh'), path.join(elsewhere, 'deep'), cwd]) {
    mkdirSync(folder, { recursive: true })
  }
  writeFileSync(path.join(keys, 'app'), '')
  symlinkSync(keys, path.join(cwd, 'notes'))
  symlinkSync(path.join(home, '.ssh'), path.join(cwd, 'ssh'))
  symlinkSync(path.join(elsewhere, 'deep'), path.join(cwd, 'out'))
})

afterAll(() => rmSync(home, { recursive: true, force: true }))

const verdictOn = (tool: string, input: unknown, context: Partial<ClassifyContext> = {}) =>
  classify(tool, input, {
    cwd,
    kind: 'project',
    checkout: false,
    rules: [],
    mode: 'ask',
    secrets: new SecretPaths(new PcPaths(home), {}),
    ...context,
  })

const decisionOf = (...call: Parameters<typeof verdictOn>) => verdictOn(...call).decision

const server = (name: string) => `mcp__pelmoria-${name}`

describe('in every mode an agent asks before it', () => {
  test.each<[tool: string, input: unknown]>([
    ['Read', { file_path: '~/.pelmoria/keys/app' }],
    ['Read', { file_path: 'notes/app' }],
    ['Read', { file_path: '../.pelmoria/../.pelmoria/keys/app' }],
    ['Read', { file_path: 'config/.ENV.local' }],
    ['Read', { file_path: 'server.Pem' }],
    ['Glob', { path: '~', pattern: '**' }],
    ['Glob', { pattern: '../.pelmoria/keys/*' }],
    ['Glob', { pattern: '~/.pelmoria/**/*' }],
    ['Grep', { path: '..', pattern: 'x' }],
    ['Grep', { pattern: 'x', glob: '*.{crt,key}' }],
    ['Bash', { command: 'cat ../VAULT.key' }],
    ['PowerShell', { command: 'type vault.key' }],
    ['mcp__google__upload_file', { path: 'notes/app' }],
    [`${server('rooms')}__room_file_get`, {}],
    [`${server('rooms')}__room_post`, { files: 'x' }],
    ['AskUserQuestion', {}],
  ])('%s %o', (tool, input) => {
    expect(decisionOf(tool, input, { mode: 'all' })).toBe('ask')
  })
})

/** The modes in which a call asks. */
const ASKING: ApprovalMode[] = ['all', 'auto', 'ask']
const asksIn = (tool: string, input: unknown, context?: Partial<ClassifyContext>) =>
  ASKING.filter((mode) => decisionOf(tool, input, { ...context, mode }) === 'ask').join(' ')

test.each<[tool: string, input: unknown, modes: string]>([
  ['Write', { file_path: 'src/a.ts' }, ''],
  ['Write', { file_path: '../a.ts' }, 'ask'],
  ['Write', { file_path: '~/a.ts' }, 'ask'],
  ['Write', { file_path: 'out/a.ts' }, 'ask'],
  // For some programs that is a file beside the link's target.
  ['Edit', { file_path: 'out/../a.ts' }, 'ask'],
  ['Write', { file_path: 'ssh/new' }, 'auto ask'],
  ['Write', { file_path: '~/.ssh/new' }, 'auto ask'],
  ['Edit', { file_path: 'notes/new' }, 'auto ask'],
  ['NotebookEdit', { notebook_path: '/etc/a' }, 'auto ask'],
  ['Read', { file_path: '/elsewhere' }, ''],
  ['Glob', { pattern: '*.pem' }, ''],
  ['WebFetch', {}, ''],
  ['Bash', { command: 'npm install x' }, 'ask'],
  ['Bash', { command: 'rm -rf build' }, 'auto ask'],
  ['PowerShell', { command: 'dir' }, 'ask'],
  [`${server('network')}__send_message`, {}, 'auto ask'],
  [`${server('browser')}__browser_click`, {}, 'auto ask'],
  [`${server('browser')}__browser_snapshot`, {}, ''],
  [`${server('desktop')}__desktop_click`, {}, 'auto ask'],
  [`${server('coordinator')}__thread_send`, {}, ''],
  [`${server('dispatch')}__dispatch_report`, {}, 'ask'],
  [`${server('tax')}__tax_state`, {}, 'ask'],
  [`${server('tax')}__tax_propose_income`, {}, ''],
  ['mcp__claude_ai_Gmail__send_email', {}, 'auto ask'],
  ['mcp__claude_ai_Gmail__search_emails', {}, 'ask'],
])('%s %o asks in the modes "%s"', (tool, input, modes) => {
  expect(asksIn(tool, input)).toBe(modes)
})

test.each<[tool: string, input: unknown, decision: string]>([
  ['Read', { file_path: 'a.txt' }, 'auto'],
  ['Read', { file_path: 'out/a.txt' }, 'ask'],
  ['Read', { file_path: '../a.txt' }, 'ask'],
  ['Glob', { pattern: '../*' }, 'ask'],
  ['WebSearch', {}, 'ask'],
  [`${server('network')}__check_inbox`, {}, 'auto'],
])('another agent’s work: %s %o %s', (tool, input, decision) => {
  expect(decisionOf(tool, input, { mode: 'all', origin: 'network' })).toBe(decision)
})

test.each<[tool: string, input: unknown, checkout: boolean, decision: string]>([
  ['Read', { file_path: 'a.txt' }, false, 'auto'],
  ['Read', { file_path: 'out/a.txt' }, false, 'ask'],
  ['Write', { file_path: 'a.txt' }, false, 'auto'],
  ['Write', { file_path: 'a.txt' }, true, 'ask'],
  ['Bash', { command: 'ls' }, false, 'ask'],
  ['WebSearch', {}, false, 'ask'],
])('in a team room: %s %o, in a linked folder: %s, %s', (tool, input, checkout, decision) => {
  expect(decisionOf(tool, input, { mode: 'all', kind: 'room', checkout })).toBe(decision)
})

test.each([
  [{ usd: 0 }, ''],
  [{ usd: 0, code: true }, 'auto ask'],
  [{ usd: 1 }, 'auto ask'],
  [{ usd: 1, overCap: true }, 'all auto ask'],
  [null, 'all auto ask'],
])('an image run with the estimate %o asks in the modes "%s"', (estimate, modes) => {
  const context = { estimate: () => estimate && { summary: '', ...estimate } }
  expect(asksIn(`${server('image')}__image_run`, {}, context)).toBe(modes)
})

test('people in a room see the whole command', () => {
  const command = `ls\n${'x'.repeat(100)}`
  const { summary } = verdictOn('Bash', { command }, { kind: 'room' })
  expect(summary).toBe(`명령 실행 · ls\n${command}`)
})
