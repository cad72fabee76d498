/*
 * Checks how the engine installs, updates and chooses outside programs, and how it signs in to
 * GitHub with one of them. `OutsideTools` supplies shell scripts for these programs and records
 * their calls, while `open` supplies an engine and the events it emits. The tests compare the two
 * records with the engine's answers, also after a stop that interrupts running programs.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { EngineEvent } from '@pelmoria/contract'
import { expect, onTestFinished, vi } from 'vitest'
import { openEngine } from '../../../testing/open-engine'
import { OutsideTools, testWithTools } from '../../../testing/outside-tools'
import { ScriptedAgent } from '../../../testing/scripted-agent'
import { tempFolder } from '../../../testing/temp-db'
import { openDb } from '../../core'
import type { EngineWorld } from '../engine-world'

const ANSWERS = 'echo 1.2.3'
/**
 * `$*` joins the arguments, so each pattern matches the beginning of a command. `read enter` keeps
 * the sign-in open after the code is printed. A clone only makes the folder, which is the fourth
 * argument after `repo`, `clone` and the repository.
 */
const GH = `
case "$*" in
  "auth login"*) echo "one-time code: ABCD-1234"; read enter;;
  "auth status"*) echo "Logged in to github.com account kim (keyring)";;
  "repo clone"*) mkdir "$4";;
  *) ${ANSWERS};;
esac`

const open = (deps: Partial<EngineWorld> = {}) => {
  const dataDir = tempFolder()
  const events: EngineEvent['type'][] = []
  const engine = openEngine(dataDir, { startChild: () => new ScriptedAgent(), ...deps })
  engine.onEvent(({ type }) => events.push(type))
  return { engine, call: engine.call, events, dataDir }
}

testWithTools('what a new PC needs is installed, signed in to and used through the engine', async () => {
  const tools = new OutsideTools({
    claude: `[ "$1" = auth ] && echo '{ "loggedIn": true }' || ${ANSWERS}`,
    git: ANSWERS,
    // The fake `uv` installs "graphify" as a copy of "git", so its calls are recorded as "git".
    uv: `[ "$1" = tool ] && cp "$TOOLS/git" "$TOOLS/graphify"; ${ANSWERS}`,
    gh: GH,
    codex: ANSWERS,
    'gemini-api': ANSWERS,
  })
  const { call, events, dataDir } = open() // not started, so the version of the Claude program is still unknown
  expect(await call('setup.status', {})).toMatchObject({ ready: false, login: 'done' })
  // `graphify` is the one program missing from the scripts above, so this install alone turns
  // `ready` from false to true.
  expect(await call('setup.install', { tool: 'graphify' })).toMatchObject({ ok: true })
  expect(events).toContain('harness.changed')
  expect(await call('setup.status', {})).toMatchObject({ ready: true })

  // The code is returned while `gh` may still be running, so the end of the sign-in has to be
  // awaited through the event.
  expect(await call('github.login', {})).toMatchObject({ code: 'ABCD-1234' })
  await vi.waitFor(() => expect(events).toContain('github.changed'))
  const { project } = await call('project.cloneFromGithub', { repo: 'kim/site' })
  expect(project).toMatchObject({ name: 'site', dir: path.join(dataDir, 'assistant', 'projects', 'site') })
  expect(await call('github.repoInfo', { projectId: project.id })).toEqual({ info: null })
  // This is `graphify update`, recorded under `git` because of the copy. The clone does not wait
  // for it, so the test has to.
  await vi.waitFor(() => expect(tools.calls).toContain(`git update ${project.dir}`))

  // The version of the new program decides how agents start and whether code mode is offered, also right after the
  // install.
  const { session } = await call('session.create', { projectId: project.id })
  // As long as the version is unknown, code mode is not blocked. The install makes the engine read
  // 1.2.3, and the reason for the block then names it.
  expect(session.codeMode.blocked).toBeNull()
  await call('setup.install', { tool: 'claude' })
  await vi.waitFor(async () => {
    const { sessions } = await call('session.list', { projectId: project.id })
    expect(sessions[0]?.codeMode.blocked).toContain('Claude Code(1.2.3)')
  })

  await call('harness.setEnabled', { enabled: false })
  // The dots in the pattern for `dir` match either kind of path separator. The programs and the
  // project's graph are still reported while the harness is disabled.
  expect(await call('harness.status', {})).toMatchObject({
    enabled: false,
    dir: expect.stringMatching(/plugins.pelmoria$/),
    uv: { installed: true, version: '1.2.3' },
    graphs: [{ projectId: project.id }],
  })
  expect(await call('harness.installTerminal', {})).toMatchObject({ ok: true })
})

testWithTools(
  'a stop in the middle of the upkeep leaves no program, no row and no event behind',
  async () => {
    // `graphify` answers `--version` but hangs for 60 seconds on anything else, and `codex update`
    // hangs as well, so the upkeep cannot finish before the stop.
    const tools = new OutsideTools({
      uv: ANSWERS,
      graphify: `[ "$1" = --version ] && ${ANSWERS} || sleep 60`,
      codex: `[ "$1" = update ] && sleep 60 || echo 0.1.0`,
    })
    const { engine, events, dataDir } = open({ harnessKeepCurrent: true })
    await engine.start()
    // This call is one of those that hang, so the stop below meets a program that is still
    // running.
    await expect
      .poll(() => tools.calls, { timeout: 10_000 })
      .toContain('graphify explain pelmoria-health-probe')
    const unhandled = vi.fn()
    // Work that is cut off by the stop may reject with nobody waiting for it, and this listener
    // makes that visible.
    process.on('unhandledRejection', unhandled)
    onTestFinished(() => void process.off('unhandledRejection', unhandled))

    await engine.stop()
    // Events during the stop are allowed; only those that come after it would change this number.
    const heard = events.length
    // Clears the record of calls, so a program started in the next 100 ms would show. The single
    // line break is read back as `['']`.
    writeFileSync(path.join(tools.folder, 'calls'), '\n')
    await new Promise((resolve) => setTimeout(resolve, 100))
    expect([events.length, tools.calls, unhandled.mock.calls]).toEqual([heard, [''], []])
    const db = openDb(path.join(dataDir, 'engine.db'))
    onTestFinished(() => void db.close())
    // An interrupted update must not be recorded as a failed one. `engine.stop` as the last row
    // shows that nothing was written after it.
    const kinds = db.prepare('SELECT kind FROM events ORDER BY rowid').pluck().all()
    expect(kinds.filter((kind) => String(kind).startsWith('harness.autoUpdate.failed'))).toEqual([])
    expect(kinds.at(-1)).toBe('engine.stop')
  },
)

testWithTools(
  'a Claude program that is too old or does not run is passed over for a better one',
  async () => {
    const tools = new OutsideTools({ claude: 'echo "no version is set for claude" >&2; exit 126' })
    const { call } = open()
    // Joins the entry for Claude with the login state, so one comparison covers both.
    const claude = async () => {
      const { items, login } = await call('setup.status', {})
      return { ...items.find(({ tool }) => tool === 'claude'), login }
    }
    expect(await claude()).toMatchObject({ installed: false })
    const addAnother = (folder: string, version: string) => {
      const bin = path.join(tools.home, folder)
      mkdirSync(bin, { recursive: true })
      // Any `auth` call reports that nobody is signed in, and every other call prints the version.
      const script = `#!/bin/sh\n[ "$1" = auth ] && echo '{ "loggedIn": false }' || echo ${version}`
      writeFileSync(path.join(bin, 'claude'), script, { mode: 0o755 })
    }
    addAnother('.local/bin', '2.0.50')
    expect(await claude()).toMatchObject({ installed: true, version: '2.0.50' })
    // The second answer must equal the first, so the engine has to stay with the program it has
    // passed on to.
    expect(await claude()).toMatchObject({ installed: true, version: '2.0.50' })
    addAnother('.claude/local', '2.1.0')
    // 2.0.50 runs but is too old, so 2.1.0 from the other folder takes its place. The login state
    // now comes from a script that reports no sign-in.
    expect(await claude()).toMatchObject({ installed: true, version: '2.1.0', login: 'needed' })
  },
)
