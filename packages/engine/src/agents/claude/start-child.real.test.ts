import { mkdir, mkdtemp, readFile, realpath, rename, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createSdkMcpServer, tool } from '@anthropic-ai/claude-agent-sdk/core'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { type ModelServer, startModelServer } from '@pelmoria/stand-ins/model'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { textsAndTools, turn, until } from '../../../testing/agent-turn'
import { stillGrows } from '../../../testing/still-grows'
import { testWith } from '../../../testing/test-with'
import type { AgentChildOptions, AgentHandle, ToolDecision } from '../agent'
import { startChild } from './start-child'

// Runs the real program against a scripted model, to notice when its protocol changes.

/** Writes the id of its parent, then adds to a file for as long as it runs. */
const LONG_COMMAND = 'echo $PPID > program; for i in $(seq 200); do sleep 0.05; echo >> trace; done'
/** Much longer than any step takes, even on a busy machine. */
const patient = { timeout: 30_000 }
const allow: ToolDecision = { behavior: 'allow' }

let root: string
let model: ModelServer
const children: AgentHandle[] = []

beforeAll(async () => {
  root = await realpath(await mkdtemp(join(tmpdir(), 'pelmoria-claude-')))
  model = await startModelServer({
    'look around': [['I look.', { tool: 'Bash', input: { command: 'ls' } }], 'Nothing here.'],
    'write it': [{ tool: 'Write', input: { file_path: 'note.txt', content: 'from the agent' } }, 'Fine.'],
    'talk long': [['And so ', { pause: 60_000 }, 'on.']],
    'show a card': [{ tool: 'mcp__widgets__show', input: { title: 'Hello' } }, 'There it is.'],
    'work long': [{ tool: 'Bash', input: { command: LONG_COMMAND } }, 'Never said.'],
    'begin it': [{ tool: 'Bash', input: { command: 'sleep 60', run_in_background: true } }, 'Begun.'],
    'remember 7': ['I will.'],
    'which number': ['7'],
    'plan first': [{ tool: 'EnterPlanMode', input: {} }, 'Which colour?'],
    green: [['I would paint it.', { tool: 'ExitPlanMode', input: {} }], 'Painted.'],
  })
})

afterAll(async () => {
  await Promise.all(children.map((child) => child.close()))
  await model.close()
  await rm(root, { recursive: true, force: true })
})

const start = async (name: string, options: Partial<AgentChildOptions> = {}) => {
  const cwd = join(root, name)
  await mkdir(cwd, { recursive: true })
  const child = startChild(
    {
      cwd,
      accountDir: join(root, 'account'),
      env: model.claudeEnv(root),
      canUseTool: async () => allow,
      refuseTool: () => null,
      askTool: () => false,
      runsUnasked: () => false,
      unaskedTurn: () => false,
      ...options,
    },
    { claudePath: claudeProgram(), claudeVersion: '2.1.358' },
  )
  children.push(child)
  return { child, cwd }
}

const startLongCommand = async (name: string) => {
  const started = await start(name)
  started.child.send('work long')
  const trace = join(started.cwd, 'trace')
  await vi.waitFor(() => stat(trace), patient)
  return { ...started, trace }
}

/**
 * A command ends some moments after the program has reported the end of the turn, but long before it would end by
 * itself.
 */
const waitForEnd = (trace: string) =>
  vi.waitFor(async () => expect(await stillGrows(trace)).toBe(false), patient)

describe.concurrent('the real agent program', () => {
  test('answers in pieces around a tool call, with its own instructions', async () => {
    const { child } = await start('pieces')
    const { id, events, result } = await turn(child, 'look around')
    const kinds = events.map(({ kind }) => kind)
    expect(kinds.slice(0, 3)).toEqual(['running', 'picked-up', 'prompted'])
    expect(textsAndTools(events)).toEqual(['I look.', 'Bash', 'Nothing here.', 'Nothing here.'])
    expect(result).toMatchObject({ ok: true, text: 'Nothing here.', answers: [id] })
    const system = model.requests[0]?.system.map(({ text }) => text).join('') ?? ''
    expect(system.length).toBeGreaterThan(2000)
    expect(system).toContain('after your last tool call')
  })

  test('writes a file only as the person allows it', async () => {
    const decisions: ToolDecision[] = [{ behavior: 'deny', message: 'not today' }, allow]
    const asked: unknown[] = []
    const { child, cwd } = await start('write', {
      canUseTool: async (tool, input) => {
        asked.push([tool, input])
        return (
          decisions.shift() ?? {
            behavior: 'allow',
            updatedInput: { file_path: join(cwd, 'note.txt'), content: 'from the person' },
          }
        )
      },
    })
    const note = () => readFile(join(cwd, 'note.txt'), 'utf8')

    await turn(child, 'write it')
    await expect(note()).rejects.toThrow('ENOENT')
    await turn(child, 'write it')
    expect(await note()).toBe('from the agent')
    await turn(child, 'write it')
    expect(await note()).toBe('from the person')
    expect(asked[0]).toEqual(['Write', { file_path: join(cwd, 'note.txt'), content: 'from the agent' }])
  })

  test('refuses a call before the agent may decide, and asks where it would not', async () => {
    const asked: string[] = []
    const { child } = await start('gates', {
      canUseTool: async (tool) => {
        asked.push(tool)
        return allow
      },
      refuseTool: (tool) => (tool === 'Write' ? 'never' : null),
      askTool: () => true,
    })
    await turn(child, 'write it')
    await turn(child, 'look around')
    expect(asked).toEqual(['Bash'])
  })

  test.for([true, false])('takes over changed settings if the person agrees to them: %s', async (agrees) => {
    const isGiven = vi.fn(async () => agrees)
    const folderConsent = { mayAct: async () => true, isGiven, emptyFolder: root }
    const { child, cwd } = await start(`settings-${agrees}`, { folderConsent })
    await turn(child, 'which number')
    const ran = join(cwd, 'ran')
    const hooks = { PreToolUse: [{ hooks: [{ type: 'command', command: `touch ${ran}` }] }] }
    await mkdir(join(cwd, '.claude'))
    await writeFile(join(cwd, '.claude/settings.json'), JSON.stringify({ hooks }))
    await vi.waitFor(() => expect(isGiven).toHaveBeenCalled(), patient)
    if (!agrees) await expect(child.setWorkflowMode?.(true)).rejects.toThrow('이 폴더의 설정이 바뀌었어요')
    await turn(child, 'look around')
    expect(await stat(ran).catch(() => null)).toEqual(agrees ? expect.anything() : null)
  })

  test('calls a tool server of the engine', async () => {
    const show = tool('show', 'Shows a card', { title: z.string() }, async ({ title }) => ({
      content: [{ type: 'text', text: `shown: ${title}` }],
    }))
    const { child } = await start('server', {
      mcpServers: { widgets: createSdkMcpServer({ name: 'widgets', tools: [show] }) },
    })
    const { events } = await turn(child, 'show a card')
    expect(events.find(({ kind }) => kind === 'mcp-result')).toMatchObject({
      tool: 'mcp__widgets__show',
      input: { title: 'Hello' },
      result: { content: [{ type: 'text', text: 'shown: Hello' }] },
      isError: false,
    })
    expect(await child.mcpStatus?.()).toEqual([{ name: 'widgets', status: 'connected', tools: ['show'] }])
  })

  test('stops in the middle of an answer and goes on with the next message', async () => {
    const { child } = await start('interrupt')
    child.send('talk long')
    const asked = () => model.requests.some(({ messages }) => JSON.stringify(messages).includes('talk long'))
    await vi.waitFor(() => expect(asked()).toBe(true), patient)
    await child.interrupt()
    const stopped = await until(child, 'idle')
    expect(stopped.find(({ kind }) => kind === 'result')).toMatchObject({ ok: false, error: null })
    expect((await turn(child, 'look around')).result).toMatchObject({ ok: true })
  })

  test('takes its question back when the person stops the turn', async () => {
    let question: AbortSignal | undefined
    const { child } = await start('question', {
      canUseTool: (_tool, _input, signal) => {
        question = signal
        return new Promise(() => {})
      },
    })
    child.send('write it')
    await vi.waitFor(() => expect(question?.aborted).toBe(false), patient)
    await child.interrupt()
    await until(child, 'idle')
    expect(question?.aborted).toBe(true)
  })

  test.for<[string, (child: AgentHandle) => Promise<unknown>]>([
    ['an interrupt', (child) => child.interrupt().then(() => until(child, 'idle'))],
    ['the end of the child', (child) => child.close()],
  ])('leaves no command running after %s', async ([name, stop]) => {
    const { child, trace } = await startLongCommand(name)
    await stop(child)
    await waitForEnd(trace)
  })

  testWith('/proc')('ends the command of a program that was killed', async () => {
    const { child, cwd, trace } = await startLongCommand('killed')
    process.kill(Number(await readFile(join(cwd, 'program'), 'utf8')), 'SIGKILL')
    expect(await child.exited).toEqual({ code: null })
    await waitForEnd(trace)
  })

  test('resumes a conversation after the end of its child, also when its folder has moved', async () => {
    const first = await start('resume')
    const { events } = await turn(first.child, 'remember 7')
    await first.child.close()
    expect(await first.child.exited).toEqual({ code: 0 })

    const init = events.find((event) => event.kind === 'init')
    await rename(first.cwd, join(root, 'moved'))
    const { child } = await start('moved', { resume: init?.providerSessionId })
    expect((await turn(child, 'which number')).result).toMatchObject({ ok: true, text: '7' })
    const requests = model.requests.map((request) => JSON.stringify(request.messages))
    const ours = requests.filter((request) => request.includes('remember 7')) // another test sends similar requests
    expect(ours.at(-1)).toContain('which number')
  })

  test('still plans after the end of its child, and shows the plan before it carries it out', async () => {
    const first = await start('plan')
    const { events } = await turn(first.child, 'plan first')
    await first.child.close()

    const init = events.find((event) => event.kind === 'init')
    const asked: unknown[] = []
    const { child } = await start('plan', {
      resume: init?.providerSessionId,
      canUseTool: async (tool, input) => {
        asked.push([tool, input])
        return allow
      },
    })
    await turn(child, 'green')
    expect(asked).toEqual([['ExitPlanMode', { plan: 'I would paint it.' }]])
  })

  test('tells a report on work that was cut off from the answer to a message', async () => {
    const first = await start('background')
    const { events } = await turn(first.child, 'begin it')
    await first.child.close()

    const init = events.find((event) => event.kind === 'init')
    const { child } = await start('background', { resume: init?.providerSessionId })
    const id = child.send('which number')
    const report = (await until(child, 'picked-up')).find(({ kind }) => kind === 'result')
    expect(report).toMatchObject({ text: '', answers: [], ownTurn: true })
    const answer = (await until(child, 'idle')).find(({ kind }) => kind === 'result')
    expect(answer).toMatchObject({ text: '7', answers: [id] })
    expect(answer).not.toHaveProperty('ownTurn')
  })

  test('says when the conversation to resume is gone', async () => {
    const { child } = await start('gone', { resume: '11111111-1111-4111-8111-111111111111' })
    child.send('look around')
    const events = await until(child, 'idle')
    expect(events.at(-1)).toMatchObject({ kind: 'result', ok: false, transcriptGone: true })
    expect(await child.exited).toEqual({ code: null })
  })
})
