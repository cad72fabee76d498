/*
 * Runs checks and automations in an engine whose model is replaced by a script. The script gets
 * the text of the turn and the tool results so far, and returns the next tool call, an error or
 * the final answer. The scripts count their steps with `results.length`, and most join the results
 * into the answer, so the conversation shows what each tool call came back with. The tests send
 * requests with `call` and then wait with `chat`, because runs go on in the background after
 * `call` returns.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Script } from '@pelmoria/stand-ins/model'
import { expect, test, vi } from 'vitest'
import { LeapingClock } from '../../testing/leaping-clock'
import { openEngine } from '../../testing/open-engine'
import { realClaude } from '../../testing/real-claude'
import type { Clock } from '../core'
import type { CheckDefinition } from './check-definition'

/**
 * Starts an engine on its own root. `clock` is passed on only if given, so that `undefined` does
 * not take the place of the engine's default. Commands of the assistant run in `folder`, so
 * relative paths such as `made` or `go` end up there.
 */
const open = async (script: Script, checks: CheckDefinition[] = [], clock?: Clock) => {
  const { root, startChild } = await realClaude(script)
  const { call, start } = openEngine(root, { startChild, checks, ...(clock && { clock }) })
  await start()
  /** Waits until the assistant's conversation is as expected, and returns it. */
  const chat = (expected: object) =>
    vi.waitFor(async () => {
      const history = await call('zun.history', {})
      // `toMatchObject` compares arrays by length too. So `messages: [{}, {}]` waits for exactly
      // two messages, and `approvals: []` for none that is open.
      expect(history).toMatchObject(expected)
      return history
    }, 40_000)
  return { call, chat, folder: path.join(root, 'assistant') }
}

test("a check's AI reads but does not act, and its failure is no answer", async () => {
  // The schedule names 31 February, which never comes. So only `checks.runNow` starts these runs.
  const check = (id: string) => ({ id, title: id, schedule: '0 9 31 2 *', prompt: `prompt of ${id}` })
  const { call, chat, folder } = await open(
    ({ text, results }) => {
      if (text.includes('prompt of broken')) return { status: 400, error: 'out of order' }
      const calls = [
        { tool: 'Read', input: { file_path: path.join(folder, 'note.txt') } },
        { tool: 'Bash', input: { command: 'touch made' } },
      ]
      // With no results yet this is the Read call, with one it is the Bash call, and with two it
      // is the answer that holds both results.
      return calls[results.length] ?? results.join('\n')
    },
    [check('notes'), check('broken')],
  )
  writeFileSync(path.join(folder, 'note.txt'), '식빵이 떨어졌어요')

  await call('checks.runNow', { id: 'notes' })
  const { messages } = await chat({ messages: [{ meta: { kind: 'check' } }], approvals: [] })
  // The text of the file comes before the refusal because the results are joined in call order.
  // The empty `approvals` above show that the command was refused without asking the person.
  expect(messages[0]?.text).toMatch(/식빵이 떨어졌어요[\s\S]*체크는 직접 하지 않아요/)
  expect(existsSync(path.join(folder, 'made'))).toBe(false)

  await call('checks.runNow', { id: 'broken' })
  await chat({
    messages: [{}, { text: expect.stringMatching(/^broken을\(를\) 하지 못했어요 — .*out of order/) }],
  })
})

test("an agent saves an automation with the person's consent, and that automation cannot change any", async () => {
  const tool = (name: string, input: object) => ({
    tool: `mcp__pelmoria-automations__automation_${name}`,
    input,
  })
  const fields = { title: '백업', schedule: '0 9 * * 1-5', prompt: '정리해 줘' }
  // One script serves two turns. The person's turn lists and then saves. The automation's own
  // turn, known by the ⏰ in its text, lists and then tries to remove itself.
  const { call, chat } = await open(({ text, results }) => {
    // The id comes from the result of the list call. It is undefined while no automation exists,
    // which does no harm, since only `remove` uses it.
    const id = /auto-[\w-]+/.exec(results[0] ?? '')?.[0]
    const change = text.includes('⏰') ? tool('remove', { id }) : tool('save', fields)
    return [tool('list', {}), change][results.length] ?? results.join('\n')
  })
  await call('zun.send', { text: '평일 9시에 정리해 줘' })
  const { approvals } = await chat({
    approvals: [{ summary: '자동화 만들기 · 백업\n언제: 평일 09:00 (0 9 * * 1-5)\n할 일:\n정리해 줘' }],
  })
  await call('approval.decide', { id: approvals[0]?.id ?? '', decision: 'approve' })
  const saved = expect.stringMatching(
    /^아직 자동화가 없어요[\s\S]*'백업' 자동화를 저장했어요 · 평일 09:00 \(id auto-/,
  )
  await chat({ phase: 'idle', messages: [{}, { text: saved }] })

  const { checks } = await call('checks.list', {})
  await call('checks.runNow', { id: checks[0]?.id ?? '' })
  // The list call still works in the automation's turn, but the change is refused. The last line
  // of the test confirms that the automation is still there.
  const refused = expect.stringMatching(/"when":"평일 09:00","enabled":true[\s\S]*사람이 보낸 턴에서만/)
  await chat({ phase: 'idle', messages: [{}, {}, {}, { text: refused }] })
  expect((await call('checks.list', {})).checks).toHaveLength(1)
})

test('a consent that nobody answers makes way for the next automation, and a late yes runs just that command', async () => {
  const clock = new LeapingClock()
  const { call, chat, folder } = await open(
    ({ text, results }) => {
      // An agent describes the same command differently each time.
      const bash = (command: string) => ({ tool: 'Bash', input: { command, description: text.slice(-5) } })
      // The turn after the late yes contains '허용한 일'. There the script acts only if the text also
      // has the hint to run `cd` separately first, so the test fails without that hint. Other
      // turns act only for '청소'.
      const isTold = text.includes(text.includes('허용한 일') ? '먼저 cd만 따로' : '청소')
      // `old` lies in `work`, so the second command finds it only if the first has changed the
      // folder.
      const removes = isTold ? [bash('cd work'), bash('rm -rf old')] : []
      return removes[results.length] ?? `끝 ${results.join()}`
    },
    [],
    clock,
  )
  const old = path.join(folder, 'work/old')
  mkdirSync(old, { recursive: true })
  for (const title of ['청소', '약']) {
    const fields = { title, schedule: '0 9 31 2 *', prompt: title }
    const id = (await call('automations.save', fields)).checks.find((row) => row.title === title)?.id ?? ''
    await call('checks.runNow', { id })
  }
  const { approvals } = await chat({ approvals: [{ tool: 'Bash' }] })
  // Ends the wait for an answer. The request stays open but is marked `late`, and the second
  // automation gets its turn.
  clock.leap(30 * 60_000)
  const { messages } = await chat({ phase: 'idle', held: 0, approvals: [{ late: true }] })
  // '약' calls no tool, so its answer is '끝 ' followed by an empty list of results. That text
  // proves that it ran after the first one gave way.
  expect(messages.map(({ text }) => text)).toEqual(
    expect.arrayContaining([expect.stringContaining('아직 답하지 않았어요'), '끝 ']),
  )
  expect(existsSync(old)).toBe(true)
  clock.leap(2 * 60 * 60_000) // the unused agent ends, and the next one starts in another folder

  await call('approval.decide', { id: approvals[0]?.id ?? '', decision: 'approve' })
  await vi.waitFor(() => expect(existsSync(old)).toBe(false), 40_000)
  await chat({ phase: 'idle', approvals: [] })
})

test('a question is answered at once, though automations wait for a consent and for their turn', async () => {
  const ask = (text: string) => call('zun.send', { text, now: true })
  const { call, chat } = await open(({ text, results }) => {
    // A question of the person is found by its pattern. For an automation, the last line of the
    // text is its prompt, such as '창고'.
    const words = /질문 \S+/.exec(text)?.[0] ?? text.trim().split('\n').at(-1)
    // Questions and '약' are answered without a tool. '청소' and '창고' get here again once their
    // command has a result, which here means once their consent has made way.
    if (!text.includes('⏰') || words === '약' || results.length > 0) return `답: ${words}`
    // This question comes while the program works, just before it asks for consent.
    if (words === '창고') void ask('질문 셋')
    return [{ pause: 500 }, { tool: 'Bash', input: { command: `rm -rf ${words}` } }]
  })
  for (const title of ['청소', '창고', '약']) {
    const fields = { title, schedule: '0 9 31 2 *', prompt: title }
    const id = (await call('automations.save', fields)).checks.find((row) => row.title === title)?.id ?? ''
    await call('checks.runNow', { id })
  }
  // '청소' waits for its consent, and the other two are held until it is done.
  await chat({ held: 2, approvals: [{ tool: 'Bash' }] })
  await ask('질문 하나')
  await ask('질문 둘')
  const { messages } = await chat({ phase: 'idle', held: 0, approvals: [{ late: true }, { late: true }] })
  // '청소' ends first, since the question makes its consent give way. '창고' has no answer of its own
  // here: '질문 셋' arrived during its work and is answered instead. '약' needs no consent and comes
  // last.
  expect(messages.flatMap(({ role, text }) => (role === 'assistant' ? text : []))).toEqual([
    '답: 청소',
    '답: 질문 하나',
    '답: 질문 둘',
    '답: 질문 셋',
    '답: 약',
  ])
})

test('what an automation has left goes on with its rights, whatever the person has written in between', async () => {
  // Runs until the test creates `go`, so the test decides when the background command ends.
  const wait = 'until [ -e go ]; do sleep 0.05; done'
  const bash = (input: object) => ({ tool: 'Bash', input })
  // The program reports the end of the command in a note that comes after the person's last message.
  const toThanks = ['Fine.', bash({ command: 'rm -rf kept' })]
  const { call, chat, folder } = await open(({ text, results }) => {
    if (results.length > 0) return 'Fine.'
    // The automation's turn starts the command. Later turns have no ⏰ and take from `toThanks` in
    // order: 'Fine.' for the person's thanks, then the `rm` for the note about the ended command.
    return (!text.includes('⏰') && toThanks.shift()) || bash({ command: wait, run_in_background: true })
  })
  // This mode makes the last step meaningful: the `rm` must still ask, because it belongs to the
  // automation and not to the person's last message.
  await call('approval.setMode', { mode: 'all' })
  await call('automations.save', { title: '정리', schedule: '0 9 31 2 *', prompt: '정리해 줘' })
  await call('checks.runNow', { id: (await call('checks.list', {})).checks[0]?.id ?? '' })
  await chat({ messages: [{}, { text: 'Fine.' }] })
  await call('zun.send', { text: '고마워' })
  await chat({ messages: [{}, {}, {}, { text: 'Fine.' }] })
  // Must come after the answer to the thanks. Otherwise the note could arrive first and take the
  // wrong entry of `toThanks`.
  writeFileSync(path.join(folder, 'go'), '')
  await chat({ approvals: [{ tool: 'Bash', input: { command: 'rm -rf kept' } }] })
})
