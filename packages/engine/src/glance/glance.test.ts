/*
 * Tests the glance from the wording of one notice, through the shortening of a line, to the state
 * and its change events. The Glance runs on callbacks over a plain object, so a test changes what
 * waits or works by assigning to it, then sends an event or asks for the state.
 */
import type { Approval } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import type { AskedApproval } from '../approvals'
import { Glance } from './glance'
import { glassLine } from './glass-line'
import { waitNotice } from './wait-notice'

/**
 * The id defaults to the session key, so approvals of different sessions stay distinct.
 */
const approval = (sessionKey: string, tool = 'Bash', id = sessionKey): Approval => ({
  id,
  sessionKey,
  tool,
  summary: 'rm -rf menu',
  input: {},
  status: 'pending',
})
const nowhere = { title: null, projectId: null, thread: null }

// The rows show what wins: a `zun` key ignores the title, a blank title falls back by kind of key,
// and a thread overrides both title and tool.
test.each([
  [approval('zun:pc'), { ...nowhere, title: '무엇이든' }, '타모', '승인이 필요해요'],
  [approval('project:1', 'AskUserQuestion'), { ...nowhere, title: ' 가게 ' }, '가게', '질문에 답해 주세요'],
  [approval('project:1'), { ...nowhere, title: ' ' }, '대화', '승인이 필요해요'],
  [approval('room:1'), nowhere, '팀 방', '방 @AI가 승인을 기다려요'],
  [
    approval('room:1', 'mcp__pelmoria-vault__secret_request'),
    nowhere,
    '팀 방',
    'PC에서 비밀 보관함에 값을 넣어 주세요',
  ],
  [
    approval('zun:pc', 'mcp__pelmoria-browser__browser_fill_secret'),
    nowhere,
    '타모',
    '비밀 보관함을 써도 될지 정해 주세요',
  ],
  [
    approval('project:1', 'AskUserQuestion'),
    { ...nowhere, title: '가게', thread: '메뉴' },
    '스레드가 기다려요',
    "'메뉴' — 승인이나 답이 필요해요. 그 스레드 화면에서 정해 주세요.",
  ],
])('%j in %j waits at "%s" for "%s"', (asked, place, title, body) => {
  expect(waitNotice(asked, place)).toMatchObject({ title, body, approvalId: asked.id })
})

// The limit of 40 counts whole characters, not code units: 50 family emoji become 39 and the
// ellipsis.
test.each([
  ['두 줄이\r\n\t하나로', '두 줄이 하나로'],
  ['a\u200b \u2800 b\u202e', 'a b'],
  ['👩‍👩‍👧'.repeat(50), `${'👩‍👩‍👧'.repeat(39)}…`],
  [`${'가'.repeat(38)} 나다`, `${'가'.repeat(38)} …`],
  [' \u3164\u2800 ', ''],
])('a small display shows %j as %j', (text, line) => {
  expect(glassLine(text)).toBe(line)
})

const setUp = () => {
  const now = { pending: [] as AskedApproval[], working: 0, title: '가게' }
  const heard: string[] = []
  const glance = new Glance({
    pending: () => now.pending,
    placeOf: () => ({ ...nowhere, title: now.title }),
    working: () => now.working,
    // Event types and notice titles go into one list, so that their order can be checked too.
    emit: ({ type }) => heard.push(type),
    waiting: ({ title }) => heard.push(title),
  })
  const phase = () =>
    glance.onEvent({ type: 'phase', sessionKey: 'project:1', phase: 'idle', held: 0, background: 0 })
  return { now, heard, glance, phase }
}

test('the glance shows what has waited longest and counts the rest', () => {
  const { now, glance } = setUp()
  expect(glance.state()).toEqual({
    v: 1,
    status: { line: '기다리는 것 없어요', working: 0, waiting: 0 },
    cards: [],
  })
  now.working = 3
  // `trim` keeps U+2800, so the notice still has a title. Only `glassLine` empties it, and the
  // card then uses its own fallback.
  now.title = '\u2800'
  now.pending = [1, 2, 3, 4, 5, 6].map((n) => ({ approval: approval(`project:${n}`), askedAt: n }))
  const { status, cards } = glance.state()
  expect(status.line).toBe('일하는 중 3 · 기다림 6')
  expect(cards.map(({ askedAt }) => askedAt)).toEqual([1, 2, 3, 4, 5])
  expect(cards[0]).toMatchObject({ where: '대화', say: '대화 · 승인이 필요해요' })
})

test('displays are told once for all that happens together, and only of what they would show', async () => {
  const { now, heard, glance, phase } = setUp()
  const told = async () => {
    // The glance queued its check as a microtask before this one, so it has run when the await
    // resumes.
    await null
    return heard.splice(0)
  }
  phase()
  phase()
  expect(await told()).toEqual(['glass.changed'])
  phase()
  expect(await told()).toEqual([])

  const asked = approval('project:1')
  now.pending = [{ approval: asked, askedAt: 1 }]
  glance.onEvent({ type: 'approval.requested', approval: asked })
  // The notice is given during the event itself, the change only in the microtask after it.
  expect(await told()).toEqual(['가게', 'glass.changed'])
  // Neither the summary nor `askedAt` is part of the key, so displays hear nothing.
  now.pending = [{ approval: { ...asked, summary: 'ls' }, askedAt: 2 }]
  phase()
  expect(await told()).toEqual([])
})
