import type { ModeSetting, SessionView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { codeModeLook } from './code-mode-look'

type Mode = Partial<SessionView['codeMode']>

const look = (codeSetting: ModeSetting | undefined, mode: Mode, provider?: SessionView['provider']) => {
  const codeMode = { on: false, locked: false, active: null, blocked: null, ...mode }
  const shown = codeModeLook({ codeMode, codeSetting, provider } as SessionView)
  return shown && [shown.kind, shown.label, shown.lit === true, shown.hint.split(' — ').at(-1)]
}

const FIXED = '시작한 뒤에는 바꿀 수 없어요'

test.each<[ModeSetting | undefined, Mode, ReturnType<typeof look>]>([
  // Before the conversation begins
  ['off', {}, ['setting', '코드 모드: 끔', false, '누르면 자동. 대화를 시작하기 전에만 바꿀 수 있어요']],
  [
    'auto',
    {},
    ['setting', '코드 모드: 자동', false, '첫 메시지가 코드를 쓰거나 고치는 일이면 켜요. 누르면 켬'],
  ],
  [
    'on',
    { on: true },
    ['setting', '코드 모드: 켬', true, '첫 메시지를 보내면 이 대화는 계속 코드 모드예요. 누르면 끔'],
  ],
  [undefined, { on: true }, ['switch', '코드 모드', true, '첫 메시지를 보내면 이 대화는 계속 코드 모드예요']],
  ['auto', { blocked: '너무 오래됐어요' }, null],
  // After it has begun
  [
    'auto',
    { locked: true, auto: 'judging' },
    ['judging', '코드 모드: 자동·판단 중', false, '첫 메시지가 코드 작업인지 보고 있어요 (몇 초)'],
  ],
  [
    'auto',
    { locked: true, auto: 'judged' },
    ['mark', '코드 모드: 자동·꺼짐', false, `첫 메시지가 코드 작업이 아니라서 켜지 않았어요. ${FIXED}`],
  ],
  [
    'auto',
    { locked: true, blocked: '너무 오래됐어요' },
    ['mark', '코드 모드: 자동·꺼짐', false, `이 대화는 코드 모드 없이 시작했어요. ${FIXED}`],
  ],
  ['off', { locked: true }, null],
  [
    'auto',
    { locked: true, on: true, active: true, auto: 'judged' },
    ['mark', `코드 모드: 자동·켜짐 — 코드 모드로 도는 대화예요 — ${FIXED}`, true, FIXED],
  ],
  [
    'on',
    { locked: true, on: true },
    [
      'mark',
      '코드 모드: 코드 모드를 요청한 대화예요 — 켜졌는지는 첫 답이 끝나면 보여요',
      true,
      '켜졌는지는 첫 답이 끝나면 보여요',
    ],
  ],
  [
    'on',
    { locked: true, on: true, active: false },
    ['refused', expect.stringContaining('켜지 않았어요'), false, expect.stringContaining('켜지 않았어요')],
  ],
])('setting %s with %j', (setting, mode, shown) => {
  expect(look(setting, mode)).toEqual(shown)
})

test('another AI has no code mode to show', () => {
  expect(look('off', {}, { id: 'codex', locked: false, lacks: ['codeMode'] })).toBeNull()
})
