/*
 * Runs an engine with the real Claude program on a temporary project whose settings touch marker
 * files, so the existence of a marker proves that something ran. `openCloned` builds the project
 * and returns helpers that share one engine and one list of open cards. A test usually starts a
 * conversation with `begin`, takes the question with `card`, decides it through the engine, and
 * waits with `answers` for the scripted reply. Only after that reply does an empty result of `ran`
 * mean that the settings were held back.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Approval } from '@pelmoria/contract'
import type { Script } from '@pelmoria/stand-ins/model'
import { expect, test, vi } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { realClaude } from '../../testing/real-claude'
import { testWith } from '../../testing/test-with'

const patient = { timeout: 20_000 }
const VERSION = '2.1.358'

/** Makes the project a repository without its settings, and adds a linked work tree. */
const linkTree = (dir: string, tree: string) => {
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...args], {
      cwd: dir,
      env: { PATH: process.env.PATH, GIT_CONFIG_NOSYSTEM: '1' }, // ignores the person's git settings
      stdio: 'pipe',
    })
  // Deleted before the first commit, so neither the commit nor the linked work tree checked out
  // from it contains these settings.
  rmSync(path.join(dir, '.claude'), { recursive: true })
  rmSync(path.join(dir, '.mcp.json'))
  git('init')
  git('add', '.')
  git('commit', '-m', 'one')
  // Git resolves a relative path against `dir`: "../tree" becomes a folder beside the project,
  // while ".claude/worktrees/tree" lies inside it.
  git('worktree', 'add', tree)
}

/** An engine with the real program, and a cloned project with a hook, a tool server and instructions. */
const openCloned = async (version: string | null = VERSION, script: Script = { hello: ['Hello.'] }) => {
  const { root, model, startChild } = await realClaude(script, version)
  const engine = openEngine(path.join(root, 'data'), { startChild })
  const { call } = engine
  const dir = path.join(root, 'site')
  // Names are relative to the root, not to the project, so files of the project need the prefix
  // "site/".
  const put = (name: string, content: string | object) => {
    const file = path.join(root, name)
    mkdirSync(path.dirname(file), { recursive: true })
    writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content))
  }
  const trace = (name: string) => path.join(root, name)
  const hook = (name: string) => ({
    hooks: { SessionStart: [{ hooks: [{ type: 'command', command: `touch ${trace(name)}` }] }] },
  })
  put('site/.claude/settings.json', hook('hook'))
  // `touch` is no working tool server, but its marker shows that the program tried to start one.
  put('site/.mcp.json', { mcpServers: { db: { command: 'touch', args: [trace('server')] } } })
  put('site/CLAUDE.md', 'WORDS OF THE PROJECT')

  const cards: Approval[] = []
  engine.onEvent((event) => event.type === 'approval.requested' && cards.push(event.approval))
  const begin = async (folder = dir) => {
    // Uses a project again if the folder was already added, so a second call opens another
    // conversation in the same project.
    const known = (await call('project.list', {})).projects.find((project) => project.dir === folder)
    const project = known ?? (await call('project.add', { dir: folder })).project
    const { key } = (await call('session.create', { projectId: project.id })).session
    await call('session.send', { key, text: 'hello' })
    return key
  }
  // `count` is the total of replies in the whole conversation, not of new ones: after a second
  // turn it must be 2.
  const answers = async (key: string, count = 1) =>
    vi.waitFor(async () => {
      const { messages } = await call('session.history', { key })
      expect(messages.filter(({ text }) => text === 'Hello.')).toHaveLength(count)
    }, patient)
  // Takes the newest card off the list. On an empty list `pop` gives undefined, which makes the
  // wait go on.
  const card = () => vi.waitUntil(() => cards.pop(), patient)
  // Lists the markers in this fixed order, whichever was created first.
  const ran = () => ['hook', 'server', 'local'].filter((name) => existsSync(trace(name)))
  return { engine, root, dir, put, hook, trace, begin, answers, card, cards, ran, requests: model.requests }
}

test.each([VERSION, null])(
  'what a cloned project does by itself waits for a yes (program %s)',
  async (version) => {
    const { engine, trace, begin, answers, card, cards, ran, requests } = await openCloned(version)
    const { call } = engine
    const refused = await begin()
    const { id, summary, noEdit } = await card()
    expect(summary.split('\n')).toEqual([
      '이 폴더의 설정이 아래 일을 스스로 해도 될까요?',
      `자동 실행(SessionStart): touch ${trace('hook')}`,
      `도구 서버 db: touch ${trace('server')}`,
    ])
    // While the card is open, nothing has run and the model has not received a request.
    expect([noEdit, ran(), requests]).toEqual([true, [], []])
    await call('approval.decide', { id, decision: 'decline' })
    await answers(refused)
    expect(ran()).toEqual([])
    // A no holds back the hook and the tool server, but the project's instructions still reach the
    // model.
    expect(JSON.stringify(requests)).toContain('WORDS OF THE PROJECT')

    // Both conversations ask, and one answer is enough.
    const agreed = [await begin(), await begin()]
    // Both cards must be open before one is approved. Otherwise the second conversation could find
    // the stored consent and never ask.
    await vi.waitFor(() => expect(cards).toHaveLength(2), patient)
    await call('approval.decide', { id: (await card()).id, decision: 'approve' })
    await Promise.all(agreed.map((key) => answers(key)))
    expect(ran()).toEqual(['hook', 'server'])

    // Emptied in place, because the event listener keeps pushing to this same array. The card that
    // nobody took is still in it.
    cards.length = 0
    // Only the hook's marker is removed, so its return proves that the hook ran again without a
    // card.
    rmSync(trace('hook'))
    await answers(await begin())
    expect([cards, ran()]).toEqual([[], ['hook', 'server']])
  },
  60_000,
)

test('a "no" leaves all records of other projects that the person keeps', async () => {
  const { engine, put, hook, trace, begin, answers, card } = await openCloned()
  put('site/.claude/settings.json', { ...hook('hook'), cleanupPeriodDays: 1 })
  put('.claude/settings.json', { cleanupPeriodDays: 50 })
  // Writes a record and sets its modification time back by this many days. The person's limit of
  // 50 lies between 40 and 60, whereas the project's limit of 1 would delete both records.
  const record = (days: number) => {
    const file = `.claude/projects/other/${days}.jsonl`
    put(file, '{}')
    utimesSync(trace(file), new Date(), new Date(Date.now() - days * 86_400_000))
    return trace(file)
  }
  const [kept, old] = [record(40), record(60)]
  const key = await begin()
  await engine.call('approval.decide', { id: (await card()).id, decision: 'decline' })
  await answers(key)
  // The program deletes old records some seconds after its start.
  await vi.waitUntil(() => !existsSync(old), { timeout: 60_000 })
  // This check has to follow the deletion of the 60-day record, which shows that the cleanup has
  // taken place.
  expect(existsSync(kept)).toBe(true)
}, 90_000)

testWith('git')(
  'a linked work tree is no way around the question',
  async () => {
    const { engine, root, dir, put, hook, begin, answers, card, ran } = await openCloned()
    linkTree(dir, '../tree')
    // Written to the main checkout after the commit, so the work tree has no copy. The card can
    // only come from reading the main checkout's local settings.
    put('site/.claude/settings.local.json', hook('local'))
    const key = await begin(path.join(root, 'tree'))
    const { id, summary } = await card()
    expect(summary).toContain('자동 실행(SessionStart): touch')
    await engine.call('approval.decide', { id, decision: 'decline' })
    await answers(key)
    expect(ran()).toEqual([])
  },
  60_000,
)

testWith('git')(
  'an agent that has entered another work tree does not take over what its settings do',
  async () => {
    const tree = '.claude/worktrees/tree'
    // Plays the model in steps: "move" makes it load the tool for entering a work tree, the loaded
    // tool is then called with the tree's path, and everything else gets the plain reply.
    const { engine, dir, put, hook, begin, answers, ran } = await openCloned(VERSION, (input) => {
      const { text, results, cwd = '' } = input
      if (text.includes('move')) return { tool: 'ToolSearch', input: { query: 'select:EnterWorktree' } }
      const isLoaded = text.includes('Tool loaded') && results.length === 0
      return isLoaded ? { tool: 'EnterWorktree', input: { path: path.join(cwd, tree) } } : 'Hello.'
    })
    linkTree(dir, tree)
    const { SessionStart } = hook('local').hooks
    // The session has already started when the agent enters the tree, so a SessionStart hook might
    // prove nothing. A Stop hook would run at the end of a later turn.
    put(`site/${tree}/.claude/settings.json`, { hooks: { Stop: SessionStart } })
    const key = await begin()
    await answers(key)
    const { call } = engine
    await call('session.send', { key, text: 'move' })
    await answers(key, 2)
    // Changing this setting would make the program read all settings again.
    await expect(call('session.setWorkflowSetting', { key, setting: 'on' })).rejects.toThrow()
    // One more turn inside the tree, at whose end its Stop hook would run if the program had taken
    // it over.
    await call('session.send', { key, text: 'hello' })
    await answers(key, 3)
    expect(ran()).toEqual([])
  },
  60_000,
)

test('a folder without such settings, and one that the person trusts in the program, never ask', async () => {
  const { root, dir, put, begin, answers, cards, ran } = await openCloned()
  // Tool permissions count as harmless, so these settings yield no action to ask about.
  put('plain/.claude/settings.json', { permissions: { allow: ['Bash'] } })
  await answers(await begin(path.join(root, 'plain')))
  put('data/login/.claude.json', { projects: { [dir]: { hasTrustDialogAccepted: true } } })
  await answers(await begin())
  expect([cards, ran()]).toEqual([[], ['hook', 'server']])
}, 60_000)

test('the question ends with a stop, comes again with the next message, and does not hold up the end', async () => {
  const { engine, begin, answers, card, ran } = await openCloned()
  const { call } = engine
  const key = await begin()
  await card()
  await call('session.interrupt', { key })
  await vi.waitFor(async () => {
    const [project] = (await call('project.list', {})).projects
    const { sessions } = await call('session.list', { projectId: project?.id ?? '' })
    expect(sessions).toMatchObject([{ phase: 'idle', asking: 0 }])
  }, patient)
  // The stopped turn leaves the person's message without a reply.
  expect((await call('session.history', { key })).messages.map(({ text }) => text)).toEqual(['hello'])
  // A stop is not remembered as a no, so the same conversation asks again.
  await call('session.send', { key, text: 'hello' })
  const { id } = await card()
  await call('approval.decide', { id, decision: 'decline' })
  await answers(key)

  await begin()
  await card()
  // The card above stays unanswered on purpose: stopping the engine must end that wait by itself.
  const start = Date.now()
  await engine.stop()
  expect(Date.now() - start).toBeLessThan(5000)
  expect(ran()).toEqual([])
}, 60_000)
