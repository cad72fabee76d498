// A person with much going on: conversations all over the radar, and cards that wait in the decision box.
import type { DecisionItem, DecisionsView, NetworkComputer, SessionView } from '@pelmoria/contract'
import type { Answers } from './application-page'
import { conversation, message, projectView, sessionView } from './records'

const HOUR = 3_600_000

/**
 * Times count back from zero, not from the present, which fits `at: 0` in DECISIONS: 3 hours give
 * an `askedAt` of -10,800,000. `old` needs more than 72 hours, so 100 is old and exactly 72 is
 * not. `more` replaces whole fields, so a given `approval` or `where` must be complete.
 */
export const item = (
  id: string,
  title: string,
  hours: number,
  more?: Partial<DecisionItem>,
): DecisionItem => ({
  approval: {
    id,
    sessionKey: 's1',
    tool: 'Bash',
    summary: '명령 실행',
    input: { command: `cp ${id}.md 보관/` },
    status: 'pending',
  },
  askedAt: -hours * HOUR,
  where: { title, what: '명령을 실행해도 될지 물어요' },
  snoozedUntil: null,
  dismissedAt: null,
  old: hours > 72,
  ...more,
})

/**
 * `open` is written by hand and must be kept in step with the items. Of the four, one is snoozed
 * until 20 hours after `at` and one is dismissed, which leaves 2.
 */
const DECISIONS: DecisionsView = {
  at: 0,
  open: 2,
  snooze: ['morning', 'week'],
  groups: [
    {
      kind: 'project',
      projectId: 'shop',
      name: '가게',
      pm: { sessionKey: 'pm', title: 'PM', done: '메뉴판을 고쳤어요', next: '가격표를 볼게요' },
      items: [
        item('old', '간판', 100),
        item('snoozed', '주문', 30, { snoozedUntil: 20 * HOUR }),
        item('open', '메뉴', 3),
      ],
    },
    {
      kind: 'other',
      projectId: null,
      name: '그 밖의 대화',
      pm: null,
      items: [item('aside', '회의록', 5, { dismissedAt: 0 })],
    },
  ],
}

/** Conversations of a project, each with its title and the hours since its last change. */
const conversations = (projectId: string, ...list: [string, number, Partial<SessionView>?][]) =>
  list.map(([title, hours, more]) =>
    sessionView({
      key: title,
      projectId,
      title,
      updatedAt: Date.now() - hours * HOUR,
      startedAt: 1,
      tags: true,
      ...more,
    }),
  )

/**
 * This is a function so that each request counts the hours back from the current time. A key is
 * the title unless `more` gives another. "s1" and "pm" are set because the decisions and the
 * project refer to those sessions by key.
 */
const sessions = () => [
  ...conversations(
    'shop',
    [
      '메뉴',
      0.5,
      {
        key: 's1',
        asking: 1,
        brief: { done: '봄 메뉴를 골랐어요', next: '가격 정하기', needsMe: true, at: Date.now() },
      },
    ],
    ['주문', 6, { phase: 'running' }],
    ['살림', 10, { key: 'pm' }],
    ['쿠폰', 22],
    ['간판', 200, { archivedAt: Date.now() }],
  ),
  ...conversations(
    'book',
    ['부가세 신고 자료를 모아서 정리하기', 20, { lastTurnFailed: true }],
    ['영수증', 3],
    ['작년 결산', 300],
  ),
  ...conversations('site', ['예약 페이지', 0, { background: 1 }], ['사진 고르기', 23]),
]

/**
 * The machine's name is also its id, so names must differ. `takesWork` sets `online` too: a
 * computer that takes no work is offline here.
 */
const computer = (machine: string, takesWork: boolean): NetworkComputer => ({
  id: machine,
  machine,
  person: '민지',
  mine: false,
  online: takesWork,
  takesWork,
  label: null,
})

/**
 * The project count and the decision box both come from DECISIONS, so they agree. The last message
 * names three decisions in different situations: "old" still waits, "aside" is dismissed, and
 * "answered" is in no group at all.
 */
export const COORDINATING: Answers = {
  'project.list': () => ({
    decisions: DECISIONS.open,
    projects: [
      projectView({ pmSessionKey: 'pm' }),
      projectView({ id: 'book', name: '장부', dir: '/장부' }),
      projectView({ id: 'site', name: '홈페이지', dir: '/홈페이지' }),
    ],
  }),
  'session.list': ({ projectId }) => ({ sessions: sessions().filter((one) => one.projectId === projectId) }),
  'nudge.list': () => DECISIONS,
  'network.computers': () => ({ computers: [computer('계산대', true), computer('창고', false)] }),
  'zun.history': () =>
    conversation({
      messages: [
        message({
          id: 'm1',
          role: 'user',
          text: '밀가루는\n**세 포대** 남았어요',
          meta: { kind: 'network', from: '민지/재고' },
        }),
        message({
          id: 'm2',
          text: '부산 지점이 답하지 않았어요.\n지시가 만료됐어요.',
          meta: { kind: 'dispatch' },
        }),
        message({
          id: 'm3',
          text: '기다리는 것이 2개 있어요.',
          meta: {
            kind: 'check',
            check: { id: '__decisions', title: '결정함' },
            decisions: { old: ['old', 'answered', 'aside'] },
          },
        }),
      ],
    }),
}
