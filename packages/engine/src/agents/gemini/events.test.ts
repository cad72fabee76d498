/*
 * Feeds session updates to `acpEvents` and checks the agent events that come back, during a turn
 * and from `endTurn`. The converter keeps unfinished text, reported calls and earlier refusals
 * between calls, so the order of the updates matters. Several tests run more than one turn on the
 * same converter, to tell what a turn's end clears from what outlives it.
 */
import { expect, test } from 'vitest'
import type { AgentEvent } from '../agent'
import { acpEvents } from './events'
import { ACP_COPY } from './texts'

const said = (text: unknown) => ({ sessionUpdate: 'agent_message_chunk', content: { type: 'text', text } })
/**
 * "pending" makes the first report of a call and other statuses an update, but the converter
 * handles both alike: what counts is whether the id is new.
 */
const call = (toolCallId: string, status: string | undefined, more: object) => ({
  sessionUpdate: status === 'pending' ? 'tool_call' : 'tool_call_update',
  toolCallId,
  status,
  ...more,
})

/**
 * A new converter for each test, because its state would otherwise carry over.
 */
const open = () => {
  const reports = acpEvents()
  return {
    ...reports,
    // Joins the events of all updates in order, so an update that gives none leaves no trace in
    // the result.
    tell: (...updates: object[]) => updates.flatMap((update) => reports.onUpdate({ update })),
  }
}

/**
 * `endTurn` puts the result after all other events, so this picks the result.
 */
const last = (events: AgentEvent[]) => events.at(-1)

test('a turn is told piece by piece, and its answer is what came after the last step', () => {
  const { tell, endTurn } = open()
  const edit = { kind: 'edit', locations: [{ path: '/p/a' }, { path: '/p/b' }] }
  // "Hell" is dropped by the reset, and "Hel" and "lo" make "Hello", which is told once the next
  // step begins. The failed first report of `t1` is not recorded, so the pending one still counts
  // as new. Its completion carries no paths: the two touched files come from that earlier report.
  // The blank text before `t2` and the untitled `t3` give nothing.
  expect(
    tell(
      said('Hell'),
      { ...said('Hel'), _meta: { retry: true, reset: true } },
      said(7),
      said('[MODE_UPDATE] plan'),
      said('lo'),
      call('t1', 'failed', edit),
      call('t1', 'pending', edit),
      call('t1', 'completed', {}),
      said(' \n'),
      call('t2', undefined, { kind: 'think', title: 'Hm' }),
      call('t3', 'in_progress', { kind: 'think' }),
      call('t4', 'pending', { kind: 'delete', title: 'Rm', locations: [{ path: '/p/c' }] }),
      call('t4', 'failed', {}),
      { sessionUpdate: 'agent_thought_chunk', content: { type: 'text', text: 'secret' } },
      said('Done'),
    ),
  ).toEqual([
    { kind: 'assistant-text', text: 'Hello' },
    {
      kind: 'activity',
      tool: { name: 'Edit', input: { file_path: '/p/a', paths: ['/p/a', '/p/b'] } },
    },
    { kind: 'file-touched', path: '/p/a' },
    { kind: 'file-touched', path: '/p/b' },
    { kind: 'activity', text: 'Hm' },
    // the deletion failed, so no file was touched
    expect.objectContaining({ kind: 'activity', tool: expect.anything() }),
  ])
  const _meta = { quota: { token_count: { input_tokens: 120 } } }
  // "Done" was still unfinished, so ending the turn tells it first and then repeats it as the
  // answer. "Hello" is not part of the answer, since later text replaces it.
  expect(endTurn({ stopReason: 'end_turn', _meta })).toEqual([
    { kind: 'assistant-text', text: 'Done' },
    { kind: 'context', tokens: 120 },
    { kind: 'result', ok: true, text: 'Done', error: null, resetsAt: null, answers: [] },
  ])
})

// The summary joins the answer only while nothing follows it: later text replaces both parts, and
// another step drops the summary but keeps the text before it.
test.each([
  [[], '볼게요\n\n셋을 고쳤어요'],
  [[said('끝났어요')], '끝났어요'],
  [[call('t2', 'completed', { kind: 'read' })], '볼게요'],
])('an agent that sums up its work in a step and then says %j has answered %j', (more, answer) => {
  const { tell, endTurn } = open()
  const told = '## Topic: **정리**\n\n**Summary:**\n셋을 고쳤어요\n\n> [!STRATEGY]\n> **Intent:** 끝'
  // The id must start with "update_topic__" for the summary to be read. It ends at the blank line
  // before the strategy block.
  const content = [{ type: 'content', content: { type: 'text', text: told } }]
  const topic = { kind: 'think', title: 'Update topic to: "정리"', content }
  expect(tell(said('볼게요'), call('update_topic__1', 'completed', topic))).toContainEqual({
    kind: 'activity',
    text: '정리',
  })
  tell(...more)
  expect(last(endTurn({ stopReason: 'end_turn' }))).toMatchObject({ text: answer })
})

test('a request that is tried again for minutes is told once in each turn', () => {
  const { tell, endTurn } = open()
  const thought = (text: string) => ({
    sessionUpdate: 'agent_thought_chunk',
    content: { type: 'text', text },
  })
  // Two notes about the same request, of which only the first is told. The ordinary thought before
  // them gives no event.
  const tries = [1, 2].map((n) => thought(`[Retry ${n}/10] Quota exceeded. Retrying in 5s...`))
  for (let turn = 0; turn < 2; turn++) {
    expect(tell(thought('Hm'), ...tries)).toEqual([{ kind: 'activity', text: ACP_COPY.retrying }])
    // Ending the turn, even a cancelled one, allows the notice again, so the second round expects
    // it too.
    endTurn({ stopReason: 'cancelled' })
  }
})

// Stop reasons and errors both end up as a result that is not ok. A service error may carry
// another one as JSON in its message: in the row with 500 outside and 503 inside, the expected
// text is the one for an unavailable server.
test.each([
  [{ stopReason: 'cancelled' }, ''],
  [{ stopReason: 'max_turn_requests' }, ''],
  [{ stopReason: 'refusal' }, 'Gemini가 이 요청에 답하기를 거절했어요'],
  [{ stopReason: 'max_tokens' }, 'Gemini의 답이 길이 한도에 닿아 중간에 멈췄어요'],
  [{ error: new Error('quota') }, 'quota'],
  [{ error: {} }, ''],
  [{ error: { code: 429, message: 'Rate limit exceeded.' } }, ACP_COPY.limit],
  [{ error: { code: 500, message: '{"error":{"code":503,"message":"overloaded"}}' } }, ACP_COPY.serverDown],
  [
    { error: { code: 400, message: '{"error":{"code":400,"message":"too odd"}}' } },
    ACP_COPY.refused('too odd'),
  ],
  [
    { error: { code: 500, message: 'models/gemini-1 is not found for API version v1beta' } },
    ACP_COPY.modelGone,
  ],
  [{ error: { code: 400, message: 'API key not valid. Please pass a valid API key.' } }, ACP_COPY.badKey],
  [{ error: { code: 400, message: 'The document has no pages.' } }, ACP_COPY.unreadable],
  [{ error: { code: 400, message: 'The input token count (9) exceeds the maximum (8).' } }, ACP_COPY.tooLong],
  [{ error: { code: 402, message: 'Your prepayment credits are depleted.' } }, ACP_COPY.noCredit],
  [{ error: { code: 500, message: 'fetch failed' } }, ACP_COPY.noConnection],
  [{ error: { code: 500, message: 'terminated' } }, ACP_COPY.noConnection], // the connection broke during an answer
])('%j ends a turn without an answer, and the next turn starts afresh', (answer, text) => {
  const { tell, endTurn } = open()
  // The call makes the half answer a complete text, so it would be the answer if the turn ended
  // well.
  tell(said('Half an ans'), call('t1', 'pending', { kind: 'think', title: 'Hm' }))
  expect(last(endTurn(answer))).toMatchObject({ ok: false, text })
  // The same id gives an event again, because the failed turn has cleared the reported calls.
  expect(tell(call('t1', 'pending', { kind: 'think', title: 'Hm' }))).toHaveLength(1)
  // An empty text shows that the half answer has not leaked into this turn.
  expect(last(endTurn({ stopReason: 'end_turn' }))).toMatchObject({ ok: true, text: '' })
})

test('a record with something that the service refuses is given up at the next plain message', () => {
  const { endTurn } = open()
  const refusal = { error: { code: 400, message: 'The document has no pages.' } }
  // A first refusal may be the fault of the message itself, so the record is kept.
  expect(last(endTurn(refusal))).toMatchObject({ refused: true })
  expect(last(endTurn(refusal, false))).toMatchObject({ refused: true }) // the same damaged picture again
  // This message is plain and the one before it was refused as well, so the cause must lie in the
  // record.
  expect(last(endTurn(refusal))).toMatchObject({ transcriptGone: true })
  // A turn without an error forgets the refusal, so the next one counts as the first again.
  endTurn({ stopReason: 'end_turn' })
  expect(last(endTurn(refusal))).not.toHaveProperty('transcriptGone')
})

test('a service that refuses every message for another reason costs no record', () => {
  const { endTurn } = open()
  // This error is not about the content of a message, so repeating it does not point to a damaged
  // record.
  const refusal = { error: { code: 400, message: 'User location is not supported for the API use.' } }
  expect(last(endTurn(refusal))).toMatchObject({ text: ACP_COPY.noCountry })
  const again = last(endTurn(refusal))
  expect(again).not.toHaveProperty('transcriptGone')
  expect(again).not.toHaveProperty('refused')
})

test('how full the context is comes from its latest measure, not from the sum over a long turn', () => {
  const { tell, endTurn } = open()
  const used = (tokens: unknown) => ({ sessionUpdate: 'usage_update', used: tokens, size: 1_000_000 })
  // A size of 0 gives no event, yet it already counts as a measure.
  expect(tell(used(0), used(900), used(1000))).toEqual(
    [900, 1000].map((tokens) => ({ kind: 'context', tokens })),
  )
  // 1900 is the sum of 900 and 1000. Since the context has been measured, `endTurn` ignores it and
  // returns just the result.
  const _meta = { quota: { token_count: { input_tokens: 1900 } } }
  expect(endTurn({ stopReason: 'end_turn', _meta })).toHaveLength(1)
})
