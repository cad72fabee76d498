/*
 * Runs the engine with the real agent program against a scripted model server, so each test covers
 * the whole path from an engine call to the program and back. `run` builds that setup in a
 * temporary folder, and the tests send messages through `call`. The script answers by the text it
 * receives, with words or with a tool call that the program then handles. Because the program
 * works in its own time, the tests poll the engine's state, or the `requests` that the server
 * received, before they check results.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { type Answer, type Script, startModelServer } from '@pelmoria/stand-ins/model'
import { expect, onTestFinished, test, vi } from 'vitest'
import { NO_AGENT_JOBS } from '../../../testing/no-agent-jobs'
import { tempFolder } from '../../../testing/temp-db'
import { testWith } from '../../../testing/test-with'
import { ClaudeJobs } from '../../agent-jobs'
import { ProgramNotes } from '../../agents'
import { systemClock } from '../../core'
import { createEngine } from '../create-engine'
import type { EngineWorld } from '../engine-world'
import { ClaudeAgents } from './claude-agents'

/** An engine with the real agent program, and a project with an empty folder. */
const run = async (script: (folder: string) => Script, deps: Partial<EngineWorld> = {}) => {
  // Resolves symbolic links, such as the one in front of the temporary folder on macOS, so that
  // `dir` equals the path a program reports after resolving it.
  const root = realpathSync(tempFolder())
  const dir = path.join(root, 'site')
  mkdirSync(dir)
  const model = await startModelServer(script(dir))
  const env = model.claudeEnv(root)
  const claude = new ClaudeAgents(systemClock, new ProgramNotes(path.join(root, 'agents')), claudeProgram())
  const engine = createEngine({
    dataDir: path.join(root, 'data'),
    pcId: 'pc',
    deps: {
      zunDir: path.join(root, 'assistant'),
      userConfigDir: env.CLAUDE_CONFIG_DIR,
      agentJobs: NO_AGENT_JOBS,
      // `env` comes last and wins over the variables that the engine passes. It is spread at each
      // start, so a test can still change it after `run` has returned and before the first
      // message.
      startChild: (options) => claude.startChild({ ...options, env: { ...options.env, ...env } }),
      ...deps,
    },
  })
  // The engine stops first, so that no agent is still talking to the model server when that
  // closes.
  onTestFinished(async () => {
    await engine.stop()
    await model.close()
  })
  return { call: engine.call, dir, env, requests: model.requests }
}

test('the assistant registers a project with the real agent program', async () => {
  // The answers under one key are given in turn: first the tool call, then `Done.` once the
  // program has sent back the tool's result.
  const { call, dir } = await run((dir) => ({
    'new project': [{ tool: 'mcp__pelmoria-projects__project_add', input: { dir } }, 'Done.'],
  }))
  await call('zun.send', { text: 'new project' })
  // Repeats the query until the check passes, and fails with the last error after 15 seconds.
  await vi.waitFor(async () => {
    expect((await call('zun.history', {})).messages.at(-1)?.text).toBe('Done.')
  }, 15_000)
  // The tool was given only `dir`, so the name `site` comes from the last part of that path.
  expect((await call('project.list', {})).projects).toMatchObject([{ name: 'site', dir }])
})

test('an agent turns the workflow mode on where it may', async () => {
  const { call, dir } = await run(() => ({
    'big job': [{ tool: 'mcp__pelmoria-modes__session_modes', input: { workflowMode: true } }, 'Done.'],
  }))
  const { project } = await call('project.add', { dir })
  const { key } = (await call('session.create', { projectId: project.id })).session
  // Set before the message, since the agent asks for the mode in its very first answer.
  await call('session.setWorkflowSetting', { key, setting: 'auto' })
  await call('session.send', { key, text: 'big job' })
  await vi.waitFor(async () => {
    const { sessions } = await call('session.list', { projectId: project.id })
    expect(sessions).toMatchObject([{ phase: 'idle', workflowMode: true }])
  }, 15_000)
})

testWith('python3', '/bin/sh')(
  'a lesson that the agent records in a handoff reaches the next conversation',
  async () => {
    const tools = tempFolder()
    // Stands in for `uv`: if the second argument is `--no-config`, it drops the first four and
    // gives the rest to Python, so `uv run --no-config a b x.py record` becomes `python3 x.py
    // record`. Otherwise it fails without running anything.
    const uv = '#!/bin/sh\n[ "$2" = --no-config ] && shift 4 && exec python3 "$@"\n'
    writeFileSync(path.join(tools, 'uv'), uv, { mode: 0o700 })
    const { call, dir, env, requests } = await run(
      () =>
        ({ text, results }) => {
          if (!text.startsWith('[pelmoria 인계] ')) return 'Hello.'
          // Takes the command from what the program has sent to the model, as a real agent would
          // read it there. In JSON a line break is written as `\n`, so `.+?` can cross it. Without
          // a match the command is empty.
          const [command = ''] = /uv run .+?prevent it'/.exec(JSON.stringify(requests)) ?? []
          // No result yet means that the command must still run. The next request carries its
          // result and gets the note that ends the handoff.
          return results.length > 0 ? '## 목표' : { tool: 'Bash', input: { command } }
        },
      {
        harnessDir: path.resolve(import.meta.dirname, '../../../../../plugins/pelmoria'),
        handoffTuning: { thresholdTokens: 1, quietMs: 0 },
      },
    )
    // Works after `run` because `startChild` reads `env` at each start. The folder with the `uv`
    // script comes first, and the rest of the path still leads to `python3`.
    env.PATH = `${tools}:${process.env.PATH}`
    const { project } = await call('project.add', { dir })
    const { key } = (await call('session.create', { projectId: project.id })).session
    await call('session.send', { key, text: 'hello' })
    // This wait is also the check: it throws if no request contains the lesson as a list item
    // within 25 seconds.
    await vi.waitUntil(() => JSON.stringify(requests).includes('- the situation: what to do'), 25_000)
  },
)

test('what a sub-agent of the real program was asked and did can be read', async () => {
  const task = { description: 'Look around', prompt: 'count the files', subagent_type: 'general-purpose' }
  // One server plays both agents and tells them apart by the text, since the sub-agent's first
  // message is `task.prompt`. The inner list is a single answer that has both words and a tool
  // call.
  const { call, dir, env } = await run(() => ({
    'ask a helper': [{ tool: 'Agent', input: { ...task, run_in_background: false } }, 'It is done.'],
    'count the files': [['Looking.', { tool: 'Bash', input: { command: 'ls' } }], 'There are none.'],
  }))
  // The child gets this variable through `startChild`, but the engine runs in the test's own
  // process, whose environment needs it separately.
  vi.stubEnv('CLAUDE_CONFIG_DIR', env.CLAUDE_CONFIG_DIR)
  onTestFinished(() => void vi.unstubAllEnvs())
  const { project } = await call('project.add', { dir })
  const { key } = (await call('session.create', { projectId: project.id })).session
  await call('session.send', { key, text: 'ask a helper' })
  const [subagent] = await vi.waitFor(async () => {
    const { sessions } = await call('session.list', { projectId: project.id })
    expect(sessions).toMatchObject([{ phase: 'idle', subagents: [{ title: 'Look around', status: 'done' }] }])
    return sessions[0]?.subagents ?? []
  }, 15_000)
  const records = path.join(env.CLAUDE_CONFIG_DIR ?? '', 'projects')
  // Renaming `x` to `x-worktree` makes the folder name differ from the one derived from the
  // project's path, so the records must be found without relying on it. The list is read once, so
  // no folder is renamed twice.
  for (const folder of readdirSync(records)) {
    renameSync(path.join(records, folder), path.join(records, `${folder}-worktree`)) // the agent may have moved there
  }
  const { messages } = await call('session.subagent', { key, id: subagent?.id ?? '' })
  // Only the sub-agent's own conversation is expected. The main agent's `It is done.` must not
  // appear.
  expect(messages.map(({ role, text }) => `${role}: ${text}`)).toEqual([
    'user: count the files',
    'assistant: Looking.',
    'system: 명령 실행 · ls',
    'assistant: There are none.',
  ])
})

test('a side question is answered while the agent is still at its first task', async () => {
  // The pause of 60 seconds outlasts both waits of 15 seconds below, so the first task is still
  // open when the side question is answered.
  const { call, env, requests } = await run(
    () => ({
      '내 이름은 토리': [['반가워요.', { pause: 60_000 }]],
      '내 이름이 뭐야': ['토리예요.'],
    }),
    { agentJobs: new ClaudeJobs(claudeProgram) },
  )
  // `ClaudeJobs` is not given `env`, unlike the agents from `startChild`, so the variables go into
  // the process environment.
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
  onTestFinished(() => void vi.unstubAllEnvs())
  const { key } = await call('zun.history', {})
  await call('zun.send', { text: '내 이름은 토리' })
  // The first conversation needs time to start, so the question waits until the engine reports
  // that it can take one.
  await vi.waitFor(async () => expect((await call('session.sides', { key })).ready).toBe(true), 15_000)
  await call('session.side', { key, question: '내 이름이 뭐야?' })
  await vi.waitFor(async () => {
    const { items } = await call('session.sides', { key })
    expect(items).toMatchObject([{ status: 'done', answer: '토리예요.' }])
  }, 15_000)
  // The first answer is still paused, so the last request belongs to the side question. It must
  // carry the earlier message, or the name could not be known.
  expect(JSON.stringify(requests.at(-1)?.messages)).toContain('내 이름은 토리')
  expect((await call('zun.history', {})).phase).toBe('running')
})

test('a long conversation hands itself over, and the next one goes on from its note', async () => {
  const refusals: string[] = []
  // The inner function uses `call`, which this statement assigns. That works because it runs only
  // when a request arrives, and messages are sent only after `run` has returned.
  const { call, dir } = await run(
    (dir) =>
      ({ text, results }) => {
        // The closing bracket matters: the opening of the next conversation has a colon in that
        // place, so one text cannot match both prefixes.
        if (text.startsWith('[pelmoria 인계] ')) {
          // Empty at the first request. Later requests repeat the earlier results, so the first
          // one, the answer to `Bash`, is added again each time.
          refusals.push(...results.slice(0, 1))
          const steps: Answer[] = [
            { tool: 'Bash', input: { command: 'touch changed' } },
            { tool: 'Write', input: { file_path: path.join(dir, 'docs/STATUS.md'), content: '다음: 간판' } },
          ]
          // With 0 results the agent tries `Bash`, with 1 it tries `Write`, and with 2 there is no
          // step left, so it gives the note.
          return steps[results.length] ?? '다 적었어요.\n\n## 목표\n가게를 연다'
        }
        if (!text.startsWith('[pelmoria 인계: ')) return '네'
        // The second agent's answer is as long as the first one's, so its conversation would continue in a third.
        void call('sessions.setSettings', { handoffAuto: false })
        return '간판부터 할게요.'
      },
    { handoffTuning: { thresholdTokens: 100, quietMs: 100 } },
  )
  const { project } = await call('project.add', { dir })
  const { key } = (await call('session.create', { projectId: project.id })).session
  await call('session.send', { key, text: '가게를 열자' })

  // Until a second session exists, `handoff` or `next` is undefined and a check throws, which
  // makes `waitFor` try again. It returns the key of the new session.
  const next = await vi.waitFor(async () => {
    const { sessions } = await call('session.list', { projectId: project.id })
    const next = sessions.find((session) => session.key !== key)
    expect(sessions.find((session) => session.key === key)?.handoff).toMatchObject({ to: next?.key })
    expect(next?.phase).toBe('idle')
    return next?.key ?? ''
  }, 30_000)
  const said = async (key: string) =>
    (await call('session.history', { key })).messages.map(({ role, text }) => `${role}: ${text}`)
  // The list is exact, so the tool calls made during the handoff must leave no line of their own.
  expect(await said(key)).toEqual([
    'user: 가게를 열자',
    'assistant: 네',
    expect.stringMatching(/^user: \[pelmoria 인계\]/),
    expect.stringMatching(/^assistant: 다 적었어요/),
    expect.stringMatching(/^system: 대화가 길어져 새 대화/),
  ])
  expect(await said(next)).toEqual([
    expect.stringMatching(/## 목표\n가게를 연다$/),
    expect.stringMatching(/^user: \[pelmoria 인계 —/),
    'assistant: 간판부터 할게요.',
  ])
  expect(refusals[0]).toContain('Bash: 인계 중에는 experience.py record 한 줄만 돌릴 수 있어요')
  // `Bash` was refused before it could create the file, while the `Write` in the same turn went
  // through.
  expect(existsSync(path.join(dir, 'changed'))).toBe(false)
  expect(readFileSync(path.join(dir, 'docs/STATUS.md'), 'utf8')).toBe('다음: 간판')
})
