/*
 * Runs the real programs of three providers against a scripted model, using only the engine's
 * calls. `PROGRAMS` holds what differs between them: tool names, how a command appears on the
 * approval card, and where records lie. `converse` opens one conversation and returns helpers to
 * send, decide, wait and restart. The first test covers consent and interruption; the second
 * covers going on after an idle agent, a restart and the loss of the records.
 */
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import path from 'node:path'
import type { ApprovalDecision, ChatMessage } from '@pelmoria/contract'
import type { Piece, Script } from '@pelmoria/stand-ins/model'
import { expect, test, vi } from 'vitest'
import { LeapingClock } from '../../../testing/leaping-clock'
import { openEngine } from '../../../testing/open-engine'
import { PIXEL } from '../../../testing/pixel'
import { realPrograms } from '../../../testing/real-programs'
import { stillGrows } from '../../../testing/still-grows'

/** A file that needs consent. Agents may write most other files of the project without asking. */
const KEYS = '.docker/config.json'
/**
 * The path is relative on purpose of neither card nor check: the approval card is expected to show
 * the absolute path.
 */
const written = { file_path: KEYS, content: 'from the agent\n' }
/**
 * The same file and content as a patch. The added line ends with a line break, so all providers
 * must leave identical content.
 */
const PATCH = `*** Begin Patch\n*** Add File: ${KEYS}\n+from the agent\n*** End Patch`

const PROGRAMS = [
  {
    provider: 'claude',
    run: (command: string): Piece => ({ tool: 'Bash', input: { command } }),
    asked: (command: string) => command,
    write: { tool: 'Write', input: written },
    records: '.claude/projects',
  },
  {
    provider: 'codex',
    run: (cmd: string): Piece => ({ tool: 'exec_command', input: { cmd } }),
    // This program's card shows the shell call around the command: `touch made.txt` becomes
    // `/bin/bash -lc 'touch made.txt'`.
    asked: (command: string) => `/bin/bash -lc '${command}'`,
    write: { tool: 'apply_patch', input: { input: PATCH } },
    records: '.codex/sessions',
  },
  {
    provider: 'gemini',
    run: (command: string): Piece => ({ tool: 'run_shell_command', input: { command } }),
    asked: (command: string) => command,
    write: { tool: 'write_file', input: written },
    records: '.gemini/tmp',
  },
] as const

/** Far longer than any step takes, also on a busy machine. */
const patient = { timeout: 60_000 }

/** A new conversation on the real program, in a project with an empty folder. */
const converse = async (provider: (typeof PROGRAMS)[number]['provider'], script: Script) => {
  const { root, model, programs } = await realPrograms(script)
  const dir = path.join(root, 'site')
  mkdirSync(dir)
  // Shared by the engines before and after a restart, so time does not jump back.
  const clock = new LeapingClock()
  // Kept outside `open`, so the count goes on across restarts.
  let starts = 0
  const open = async () => {
    const engine = openEngine(path.join(root, 'data'), { ...programs, clock })
    engine.onEvent((event) => {
      // The event's conversation is not compared, which is enough while the test talks to a single
      // one.
      if (event.type === 'phase' && event.phase === 'starting') starts++
    })
    await engine.start()
    return engine
  }
  // Reassigned by `restart`. The helpers read the variable at each call and so reach the current
  // engine with the same key.
  let engine = await open()
  // Set before the first message, so that the agent's commands wait for a card.
  await engine.call('approval.setMode', { mode: 'ask' })
  const { project } = await engine.call('project.add', { dir })
  const { key } = (await engine.call('session.create', { projectId: project.id })).session
  await engine.call('session.setProvider', { key, provider })

  const history = () => engine.call('session.history', { key })
  return {
    root,
    dir,
    model,
    clock,
    /** How many agents the conversation has started. */
    starts: () => starts,
    send: (text: string, more: object = {}) => engine.call('session.send', { key, text, ...more }),
    interrupt: () => engine.call('session.interrupt', { key }),
    /** Answers the agent's only approval card. */
    async decide(decision: ApprovalDecision) {
      const approval = await vi.waitFor(async () => {
        const { approvals } = await history()
        // Retried until exactly one card is open. Two open cards would fail as well, so a test
        // must decide each before the next appears.
        expect(approvals).toHaveLength(1)
        return approvals[0]
      }, patient)
      await engine.call('approval.decide', { id: approval?.id ?? '', decision })
      return approval
    },
    /** Waits until the agent is idle. Returns what was said since the person's latest message. */
    answer: () =>
      vi.waitFor(async () => {
        const { phase, messages } = await history()
        // With user, assistant, user, assistant the last user index is 2, and the slice starts at
        // 3. Without any user message the index is -1, and the slice is the whole list.
        const said = messages.slice(messages.findLastIndex(({ role }) => role === 'user') + 1)
        // Idle alone would not do: the conversation can be idle before the answer has begun.
        expect([phase, said.length > 0]).toEqual(['idle', true])
        return said.map(({ role, text }: ChatMessage) => `${role}: ${text}`)
      }, patient),
    // The old engine must have stopped before the new one opens the same data folder.
    async restart() {
      await engine.stop()
      engine = await open()
    },
  }
}

test.each(PROGRAMS)(
  'the real $provider program does only what the person allows, and stops when it is told',
  { timeout: 120_000 },
  async ({ provider, run, asked, write }) => {
    // Each key is a message, and its list holds the model's successive replies: the first asks for
    // a tool, the next one follows the tool's result. A nested list is one reply in several
    // pieces.
    const { dir, send, decide, answer, interrupt } = await converse(provider, {
      'touch it': [
        ['I ', 'try.', run('touch made.txt')],
        ['As you ', 'like.'],
      ],
      'write it': [write, 'Written.'],
      'work long': [run('for i in $(seq 600); do sleep 0.1; echo >> trace; done'), 'Never said.'],
    })
    const inFolder = (name: string) => path.join(dir, name)

    await send('touch it')
    expect(await decide('decline')).toMatchObject({
      tool: 'Bash',
      input: { command: asked('touch made.txt') },
    })
    expect(await answer()).toEqual(['assistant: As you like.'])
    expect(existsSync(inFolder('made.txt'))).toBe(false)
    // The same request with the other decision shows that the file was missing because of the
    // refusal, not because the command cannot work.
    await send('touch it')
    await decide('approve')
    await answer()
    expect(existsSync(inFolder('made.txt'))).toBe(true)

    await send('write it')
    expect(await decide('approve')).toMatchObject({ input: { file_path: inFolder(KEYS) } })
    expect(await answer()).toEqual(['assistant: Written.'])
    expect(readFileSync(inFolder(KEYS), 'utf8')).toBe('from the agent\n')

    // The loop sleeps 600 times for 0.1 seconds, about a minute in all, so it is still busy when
    // the interruption comes.
    await send('work long')
    await decide('approve')
    const trace = inFolder('trace')
    // The file proves that the command has begun. An earlier interruption would stop the agent
    // before there was anything to end.
    await vi.waitFor(() => expect(existsSync(trace)).toBe(true), patient)
    await interrupt()
    // Looks at the file instead of the phase, because the command could outlive an agent that
    // reports itself idle.
    await vi.waitFor(async () => expect(await stillGrows(trace)).toBe(false), patient)
    // After the interruption the conversation must still take messages and still ask for consent.
    await send('touch it')
    await decide('decline')
    expect(await answer()).toEqual(['assistant: As you like.'])
  },
)

test.each(PROGRAMS)(
  'a conversation on the real $provider program goes on after the end of its agent and of the application',
  { timeout: 120_000 },
  async ({ provider, records }) => {
    const { root, model, clock, starts, send, answer, restart } = await converse(provider, {
      'remember 7': [['I ', 'will.']],
      'which number': ['7'],
    })
    // The lists are joined, not sorted by time, so the last entry is the newest only as long as a
    // test uses one provider.
    const lastRequest = () =>
      JSON.stringify([...model.requests, ...model.codexRequests, ...model.geminiRequests].at(-1))

    await send('remember 7')
    expect(await answer()).toEqual(['assistant: I will.'])
    expect(starts()).toBe(1)
    clock.leap(31 * 60_000) // an unused agent ends after half an hour
    await send('which number')
    expect(await answer()).toEqual(['assistant: 7'])
    // The second start proves that a new agent gave the answer, so the earlier message below must
    // come from the records.
    expect(starts()).toBe(2)
    expect(lastRequest()).toContain('remember 7')

    await restart()
    const data = Buffer.from('blue bird').toString('base64')
    // The name has a space, brackets and Korean letters, which the file must survive on its way to
    // the agent.
    const files = [{ name: '새 (1).txt', mediaType: 'text/plain', data }]
    await send('which number is it', { images: [PIXEL], files })
    expect(await answer()).toEqual(['assistant: 7'])
    // The dot matches no line break, but the JSON text has them escaped, so the pattern can span
    // the whole request.
    expect(lastRequest()).toMatch(/remember 7.*which number is it/)
    expect(lastRequest()).toContain(PIXEL.data)
    // Gemini may not open the attached file itself, so its request contains the text.
    if (provider === 'gemini') expect(lastRequest()).toContain('blue bird')

    await restart()
    // Removed while no agent runs, so the next message has to start one without its records.
    rmSync(path.join(root, records), { recursive: true })
    await send('which number was it')
    expect(await answer()).toEqual([
      'system: 이 대화의 AI 기록이 지워져 있어요 · 마지막 질문과 답으로 새로 시작했어요',
      'assistant: 7',
    ])
    // Only the last question and answer are carried over, so the first message of the conversation
    // is gone from the request.
    expect(lastRequest()).not.toContain('remember 7')
  },
)
