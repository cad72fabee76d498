/*
 * Checks the text logic behind the seat panel without rendering anything: the line about what a
 * seat is doing now, the list of recent steps, and the detail that builds up from engine events.
 * The objects hold only the fields these cases need and are cast to the full types.
 */
import type { Approval, ChatMessage, EngineEvent, OfficeSeat } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import type { SeatPick } from '../map-rooms'
import { afterEvent, NO_DETAIL, nowLine, stepsOf } from './seat-detail'

/**
 * Built from local date parts, so the expected '09:05' does not depend on the time zone of the
 * machine.
 */
const AT = new Date(2026, 0, 5, 9, 5).getTime()

test.each<[Partial<OfficeSeat>, object, string]>([
  [{ key: null }, { activity: '읽는 중' }, '상태만 보여요'],
  [{ state: 'approval', ask: 'rm a' }, { activity: '읽는 중' }, '읽는 중'],
  [{ state: 'approval', ask: 'rm a' }, {}, 'rm a — 할까요?'],
  [{ state: 'approval', ask: '어느 쪽？ ' }, {}, '어느 쪽？ '],
  [{ state: 'error' }, {}, '멈춤 · 오류'],
  [{ state: 'idle' }, {}, '09:05에 끝났어요'],
  [{ state: 'idle' }, { started: false }, '아직 시작하지 않은 대화예요'],
])('a seat %j with %j reads "%s"', (seat, detail, line) => {
  // The case's seat is spread last, so `key: null` in the first row replaces the default 'k'.
  const pick = { room: { room: { mine: true } }, seat: { key: 'k', updatedAt: AT, ...seat } } as SeatPick
  expect(nowLine(pick, { ...NO_DETAIL, ...detail })).toBe(line)
})

test('the steps are the first lines of the last three answers, newest first', () => {
  // The blank answer yields no step and the one that starts with a line break yields its first
  // line with text. That leaves four candidates, and the oldest drops out.
  const messages = ['하나', '둘', '\n셋\n그리고', ' ', '넷'].map((text) => ({
    role: 'assistant',
    text,
    ts: AT,
  }))
  const steps = stepsOf([...messages, { role: 'user', text: '고마워' }] as ChatMessage[])
  expect(steps.map(({ text }) => text)).toEqual(['넷', '셋', '둘'])
})

test('the detail follows the events of its own conversation', () => {
  const card = (id: string, sessionKey = 'k') => ({ approval: { id, sessionKey } as Approval })
  // Asking for 'a' again moves it behind 'b' instead of listing it twice. The decision removes
  // 'c', and 'x' and the idle phase belong to another conversation, so neither has an effect.
  const events: EngineEvent[] = [
    ...[card('a'), card('b'), card('c'), card('a'), card('x', 'other')].map((asked) => ({
      type: 'approval.requested' as const,
      ...asked,
    })),
    { type: 'approval.decided', ...card('c') },
    { type: 'turn.activity', sessionKey: 'k', text: '읽는 중' },
    { type: 'phase', sessionKey: 'other', phase: 'idle', held: 0, background: 0 },
  ]
  const detail = events.reduce((now, event) => afterEvent(now, 'k', event), NO_DETAIL)
  expect(detail).toMatchObject({ approvals: [{ id: 'b' }, { id: 'a' }], activity: '읽는 중' })
  // The same phase event for its own conversation does clear the activity.
  const idle = afterEvent(detail, 'k', {
    type: 'phase',
    sessionKey: 'k',
    phase: 'idle',
    held: 0,
    background: 0,
  })
  expect(idle.activity).toBeUndefined()
})
