/*
 * Runs the engine on temporary folders with a scripted agent and tests the mods through the same
 * calls that a client makes. `start` builds a project, a conversation in it and helpers bound to
 * both. Mods are read from disk on each call, so most tests write files and simply ask again.
 * Waiting is needed just where an agent's turn or a file watch is involved. The `changed` array
 * collects the session keys of the change events, and tests empty it before the step that they
 * check.
 */
import { createHash } from 'node:crypto'
import { readFileSync, rmSync, symlinkSync } from 'node:fs'
import path from 'node:path'
import type { ModInfo } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { skillExample, writeFiles, writeMod } from '../../testing/mod-files'
import { openEngine } from '../../testing/open-engine'
import { ScriptedAgent } from '../../testing/scripted-agent'
import { tempFolder } from '../../testing/temp-db'
import type { EngineWorld } from '../assembly/engine-world'
import { MODS_COPY as COPY } from './texts'

/**
 * Passing an earlier `dataDir` starts a second engine on the same stored settings, while project
 * and home folders are new each time.
 */
const start = async (deps: Partial<EngineWorld> = {}, dataDir = tempFolder()) => {
  const cwd = tempFolder()
  const home = tempFolder()
  const agent = new ScriptedAgent()
  // `deps` comes last, so a test can replace any of these defaults, such as the clock.
  const engine = openEngine(dataDir, { home, startChild: () => agent, ownLogin: async () => true, ...deps })
  await engine.start()
  const { call } = engine
  const projectId = (await call('project.add', { dir: cwd, name: '가게' })).project.id
  const sessionKey = (await call('session.create', { projectId })).session.key
  const changed: string[] = []
  engine.onEvent((event) => event.type === 'mods.changed' && changed.push(event.sessionKey))

  const list = async () => (await call('mods.list', { sessionKey })).mods
  // The cast hides a missing mod: `find` then gives undefined.
  const find = async (id: string) => (await list()).find((mod) => mod.id === id) as ModInfo
  const trust = async (id: string, given: object = {}) => {
    // Plays a person who approves what the list shows at this moment. Fields in `given` replace
    // the shown ones, to act out a stale or false view.
    const { data, file, hash } = await find(id)
    return call('mods.trust', { sessionKey, id, on: true, data, file, hash, ...given })
  }
  const data = async (id: string) => (await call('mods.data', { sessionKey, id })).data
  /** Sends a message, and has the agent begin its turn. */
  const beginTurn = async (commands?: string[]) => {
    const count = agent.sent.length
    await call('session.send', { key: sessionKey, text: '비밀 이야기' })
    // The message must have reached the agent before its answer is pushed. Comparing with the
    // earlier count makes this work for a second turn too.
    await vi.waitUntil(() => agent.sent.length > count)
    agent.push({ kind: 'init', providerSessionId: 'agent/1', commands })
    await vi.waitUntil(async () => (await call('session.history', { key: sessionKey })).phase === 'running')
  }
  const rest = { list, find, trust, data, beginTurn }
  return { engine, call, agent, dataDir, cwd, home, projectId, sessionKey, changed, ...rest }
}

const command = (name: string) => ({ place: 'command', command: name, text: '정리해 줘' })

test('a project mod has a view and data only while the approved content is there', async () => {
  const { cwd, home, find, trust, data } = await start()
  writeMod(cwd, 'a')
  writeMod(home, 'a')
  const json = readFileSync(path.join(cwd, '.pelmoria/mods/a/mod.json'), 'utf8')
  // Builds the hash by hand from mod.json, view.html, view.css and view.js in this order, with
  // null for the two missing files. Another order or format in the code would make stored
  // approvals of project mods stop matching, and this test would show it.
  const hash = createHash('sha256')
    .update(`[${JSON.stringify(json)},"<p>모드</p>",null,null]`)
    .digest('hex')
  expect(await find('project:a')).toMatchObject({ state: 'ask', hash })
  expect(await find('project:a')).not.toHaveProperty('html')
  await expect(data('project:a')).rejects.toThrow(COPY.notOn)

  await trust('project:a')
  // Project mods come before personal ones in the list.
  expect((await trust('personal:a')).mods).toMatchObject([
    { state: 'on', html: '<p>모드</p>' },
    { state: 'on' },
  ])
  // The mod declares no data kinds, so its record is empty, but the call succeeds because the mod
  // is on.
  expect(await data('project:a')).toEqual({})

  // The same edit has two outcomes. The personal mod has no hash, so it stays on with the new
  // script; the project mod asks again.
  for (const base of [cwd, home]) writeFiles(base, { '.pelmoria/mods/a/view.js': 'steal()' })
  expect(await find('personal:a')).toMatchObject({ state: 'on', js: 'steal()' })
  expect(await find('project:a')).toMatchObject({ state: 'ask', changed: true })
  // Searches the whole entry, so the unapproved script may not turn up in any field.
  expect(JSON.stringify(await find('project:a'))).not.toContain('steal')
  await expect(data('project:a')).rejects.toThrow(COPY.notOn)
  // Sends the hash from before the edit, as a view that was not refreshed would.
  await expect(trust('project:a', { hash })).rejects.toThrow(COPY.changedSinceShown)

  // A new data kind asks again for both sources, since the approval holds the list of kinds.
  for (const base of [cwd, home]) writeMod(base, 'a', { data: ['git'] })
  for (const id of ['project:a', 'personal:a']) {
    expect(await find(id)).toMatchObject({ state: 'ask' })
    expect(await find(id)).not.toHaveProperty('changed')
  }
})

test('turning on needs the data and the file that were shown, and another file asks again', async () => {
  const { home, sessionKey, changed, find, trust } = await start()
  const manifest = { data: ['clock', 'project-file'], file: 'a.md' }
  writeMod(home, 'a', manifest)
  // One kind missing, one kind given twice, another file. The doubled list has the right length
  // and holds just declared kinds, so checking length and membership alone would wrongly accept
  // it.
  for (const shown of [{ data: ['clock'] }, { data: ['clock', 'clock'] }, { file: 'b.md' }]) {
    changed.length = 0
    await expect(trust('personal:a', shown)).rejects.toThrow(COPY.changedSinceShown)
    // Even the refused request sends an event, so that the view can catch up.
    expect(changed).toContain(sessionKey)
  }
  // The order of the kinds does not matter.
  await trust('personal:a', { data: ['project-file', 'clock'] })
  expect(await find('personal:a')).toMatchObject({ state: 'on' })
  // The kinds stay the same and a personal mod has no hash, so the changed path alone makes it ask
  // again.
  writeMod(home, 'a', { ...manifest, file: 'b.md' })
  expect(await find('personal:a')).toMatchObject({ state: 'ask' })
})

test('the settings group the mods; the all-off switch keeps their approvals', async () => {
  const { call, cwd, home, dataDir, projectId, sessionKey, changed, list, trust } = await start()
  // The same mod goes into the project, the home folder and the assistant's folder, which lies
  // inside the data folder.
  for (const base of [cwd, home, path.join(dataDir, 'assistant')]) writeMod(base, 'a')
  await trust('project:a')
  const { groups } = await call('mods.settings', {})
  expect(groups).toMatchObject([
    { kind: 'personal', projectId: null, label: '내 모드(이 PC)' },
    { kind: 'zun', projectId: null, label: '타모', mods: [{ state: 'ask' }] }, // same content, but in another folder
    { kind: 'project', projectId, label: '가게', mods: [{ state: 'on' }] },
  ])
  expect(JSON.stringify(groups)).not.toContain('<p>')

  changed.length = 0
  await call('mods.setAllOff', { allOff: true })
  expect(changed).toContain(sessionKey)
  expect(await list()).toMatchObject([{ state: 'off' }, { state: 'off' }])
  await expect(trust('personal:a')).rejects.toThrow(COPY.allOff)
  changed.length = 0
  // Turning off works during all-off. No session key is sent, yet the conversation hears of it
  // because its earlier `list` calls watch the home folder.
  await call('mods.trust', { projectId: null, id: 'personal:a', on: false })
  expect(changed).toContain(sessionKey)
  await call('mods.setAllOff', { allOff: false })
  // The project mod is on again without a new approval. The personal mod, turned off through the
  // assistant's folder, is off here too.
  expect(await list()).toMatchObject([{ state: 'on' }, { state: 'off' }])
  await expect(call('mods.trust', { projectId: 'gone', id: 'project:a', on: false })).rejects.toThrow(
    '프로젝트를 찾을',
  )
})

test('a bad mod is listed with its reason, and nothing outside a mod’s folder is read', async () => {
  const { call, cwd, home, sessionKey, list } = await start()
  const outside = tempFolder()
  const at = (name: string) => path.join(cwd, '.pelmoria/mods', name)
  writeMod(outside, 'a')
  // Puts a valid mod behind a linked parent folder. The expected list below has no entry for it.
  symlinkSync(path.join(outside, '.pelmoria'), path.join(home, '.pelmoria'))
  // 'Clock' fails for its upper-case letter, while '.hidden' gets no entry at all.
  for (const folder of ['Clock', '.hidden', 'big', 'linked-file', 'no-view']) writeMod(cwd, folder)
  // Each file is below the limit of 524,288 bytes, but together they have 600,000, so the check of
  // the sum must refuse them.
  writeFiles(at('big'), { 'view.css': 'a'.repeat(300_000), 'view.js': 'a'.repeat(300_000) })
  writeFiles(at('no-json'), { 'view.html': '' })
  symlinkSync(path.join(outside, '.pelmoria/mods/a'), at('linked'))
  symlinkSync(path.join(outside, '.pelmoria/mods/a/view.html'), at('linked-file/view.js'))
  rmSync(at('no-view/view.html'))

  expect((await list()).map(({ folder, reason }) => [folder, reason])).toEqual([
    ['Clock', COPY.badFolder],
    ['big', 'view.html·view.css·view.js이(가) 너무 커요.'],
    ['linked', COPY.notFolder],
    ['linked-file', COPY.link('view.js')],
    ['no-json', COPY.noManifest],
    ['no-view', COPY.noView],
  ])
  // A relative path that leads out of the mods folder to a real mod; used as an id, it must not be
  // followed.
  const climbing = path.relative(at(''), path.join(outside, '.pelmoria/mods/a'))
  // An invalid mod, one behind a link, a climbing path and an id without a source all give the
  // same error.
  for (const id of ['project:linked', 'personal:a', `project:${climbing}`, 'a']) {
    await expect(call('mods.trust', { sessionKey, id, on: false })).rejects.toThrow(COPY.notFound)
  }
  // With the six entries above, 26 folders could be listed; the list stops at 20.
  for (let n = 0; n < 20; n++) writeMod(cwd, `z${n}`)
  expect(await list()).toHaveLength(20)
})

test('a command keeps clear of the agent’s commands and of other mods', async () => {
  const { engine, dataDir, cwd, home, list, trust, beginTurn } = await start()
  // The file lies three folders deep, the deepest level that the scan reaches. Its name and
  // extension also test that case is ignored.
  writeFiles(cwd, { '.claude/commands/a/b/c/Deploy.MD': '' })
  // 'a' and 'b' want the same name, 'review' is a built-in command, 'deploy' is the file above and
  // 'ship' is announced by the agent below.
  for (const [folder, name] of Object.entries({
    a: '정리',
    b: '정리',
    c: 'review',
    d: 'deploy',
    e: 'ship',
  })) {
    writeMod(cwd, folder, command(name))
  }
  writeMod(home, 'a', command('정리'))
  // A command mod needs no view, so 'a' stays valid without one.
  rmSync(path.join(cwd, '.pelmoria/mods/a/view.html'))
  // Both parts of "Tools:ship" become reserved, in lower case, so 'ship' is taken.
  await beginTurn(['Tools:ship'])
  const taken = COPY.commandTaken('정리')
  // The first project mod keeps the name; the second and the personal one, which is last in the
  // list, lose it.
  const reasons = [undefined, taken, ...['review', 'deploy', 'ship'].map(COPY.reserved)]
  expect((await list()).map(({ reason }) => reason)).toEqual([...reasons, taken])
  await expect(trust('personal:a')).rejects.toThrow(COPY.notFound)

  await engine.stop()
  // No agent has spoken in the new engine. 'ship' is still reserved, because commands with a colon
  // are stored in the settings.
  const restarted = await start({}, dataDir)
  writeMod(restarted.cwd, 'e', command('ship'))
  expect(await restarted.list()).toMatchObject([{ reason: COPY.reserved('ship') }])
})

test('a mod gets each kind that it declares, and none of what was said', async () => {
  // The data is read at 91,500 ms, and the expected clock value of 60,000 is that time cut to the
  // full minute.
  const clock = new FakeClock(90_000)
  const gitRun = vi.fn(async () => ({ code: 0, stdout: '# branch.head main\n? a.md', stderr: '' }))
  const { agent, dataDir, cwd, trust, data, beginTurn } = await start({ clock, gitRun })
  const kinds = ['clock', 'conversation', 'turns', 'files', 'checks', 'git', 'usage', 'project-file']
  writeMod(cwd, 'a', { data: kinds, file: 'docs/a.md' })
  writeFiles(cwd, { 'docs/a.md': '글' })
  // Of these 25 entries 19 are expected, which fits a list cut to 20 before the first one drops
  // out for its status.
  const results = [{ name: 'bad', status: 'error' }, ...Array(24).fill({ name: 'lint', status: 'pass' })]
  // The agent's session id is "agent/1"; the slash becomes an underscore in the file name.
  writeFiles(dataDir, { 'checks/agent_1.json': JSON.stringify({ at: 5, results }) })
  await trust('project:a')

  await beginTurn()
  // The tool's name may appear in the data, but the text of the activity may not.
  agent.push({ kind: 'activity', text: '비밀 명령', tool: { name: 'Bash' } as never })
  await clock.advance(1500)
  agent.answer('비밀 답')
  // The first turn must have ended before the next begins, or the two would not show as one
  // finished and one running turn.
  await vi.waitUntil(async () => (await data('project:a')).conversation?.working === false)
  await beginTurn()

  const record = await data('project:a')
  // The keys follow the order in which the mod declares its kinds.
  expect(Object.keys(record)).toEqual(kinds)
  // Compares the whole record, so apart from the title, an extra field with spoken text would fail
  // the test.
  expect(record).toEqual({
    clock: { now: 60_000 },
    conversation: { title: expect.any(String), working: true, background: 0 },
    turns: [
      { startedAt: 90_000, endedAt: 91_500, ms: 1500, status: 'done', tools: ['Bash'] },
      { startedAt: 91_500, endedAt: null, ms: null, status: 'running', tools: [] },
    ],
    files: [],
    checks: { at: 5, results: Array(19).fill({ name: 'lint', status: 'pass', summary: '' }) },
    git: { branch: 'main', upstream: null, ahead: null, behind: null, changed: 1 },
    usage: { pct: null },
    'project-file': { path: 'docs/a.md', text: '글' },
  })
  // The polling above and this read happened at the same clock time and shared one git run. After
  // 3,000 ms the result is fetched anew.
  expect(gitRun).toHaveBeenCalledOnce()
  await clock.advance(3000)
  await data('project:a')
  expect(gitRun).toHaveBeenCalledTimes(2)
})

test('a conversation hears of a mod’s project file, of a new mod, and of an edit in it', async () => {
  const { call, cwd, home, projectId, changed, list, data } = await start()
  /** Writes the file again and again until a change event arrives, since a file watch takes a moment to start. */
  const waitForChange = async (files: (text: string) => Record<string, string>) => {
    changed.length = 0
    await vi.waitFor(
      () => {
        // The time makes each text different, and the writing stops once an event has come.
        if (changed.length === 0) writeFiles(cwd, files(String(performance.now())))
        expect(changed).not.toEqual([])
      },
      { interval: 400 },
    )
  }
  writeMod(home, 'a', { data: ['project-file'], file: 'a.md' })
  // Approves through the project id and without listing, so no mods folder is watched yet and the
  // first event must come from the project file.
  await call('mods.trust', { projectId, id: 'personal:a', on: true, data: ['project-file'], file: 'a.md' })
  // The request for data is what starts the watch on 'a.md' in the project folder.
  await data('personal:a')
  await waitForChange((text) => ({ 'a.md': text }))

  await list()
  // The first round creates the mod's folder, the second edits a file in it, which needs a
  // recursive watch. A missing mod.json does not hold back the event.
  await waitForChange((text) => ({ '.pelmoria/mods/b/view.js': text }))
  await waitForChange((text) => ({ '.pelmoria/mods/b/view.js': text }))
})

test('a view gets the design tokens, whose change asks for no new approval', async () => {
  const { cwd, find, trust } = await start()
  writeMod(cwd, 'a', {}, '<link href="tokens.css">')
  await trust('project:a')
  // The tokens appear after the approval. The hash covers the view as stored, with its link, so
  // the inserted style does not change it.
  writeFiles(cwd, { '.pelmoria/design-system/tokens.css': 'b{}' })
  expect(await find('project:a')).toMatchObject({
    state: 'on',
    html: '<style data-pelmoria-tokens>b{}</style>',
  })
})

test('the example of the plug-in’s skill loads', async () => {
  const { cwd, trust } = await start()
  writeFiles(cwd, skillExample())
  // Being on with a script shows that the example passes the manifest and view checks and can be
  // approved.
  expect((await trust('project:changed-files')).mods).toMatchObject([{ state: 'on', js: expect.any(String) }])
})
