import type { MeetingAsk, VoiceProfileView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { heldClient } from '../../../testing/held-client'
import { followState } from '../../client/follow-state'
import { type LiveView, liveViewOf } from './live-view'
import { withoutNotesSection } from './minutes'
import { speakerNameChoices } from './speaker-choices'

test('what happens while the live view loads is shown once, and wins over the answer', async () => {
  const { client, tell, answer } = heldClient()
  const line = (start: number) => ({ start, end: start + 1, text: '가' })
  const ask = (status: MeetingAsk['status']) => ({ id: 'a', status }) as MeetingAsk
  let view: LiveView | undefined
  followState(client, liveViewOf('m'), (next) => {
    view = next
  })
  tell({ type: 'meeting.live', meetingId: 'm', state: 'behind', lines: [line(2), line(3)] })
  tell({ type: 'meeting.live', meetingId: 'other', state: 'off', lines: [line(9)] })
  tell({ type: 'meeting.ask', meetingId: 'm', ask: ask('done') })
  await answer(0, { state: 'live', lines: [line(1), line(2)], asks: [ask('answering')] })
  expect(view).toEqual({ state: 'behind', lines: [1, 2, 3].map(line), asks: [ask('done')] })
})

test.each([
  ['# 제목\n\n## 메모\n\n- 하나\n\n## 대화\n\n말\n## 대화\n', '# 제목\n\n말\n## 대화\n'],
  ['## 메모\n## 대화', ''],
  [
    '## 메모\n\n- 하나\n  - 00:01 **앤** 말\n\n## 결정\n\n- 금요일\n\n## 대화\n\n말',
    '## 결정\n\n- 금요일\n\n말',
  ],
  ['# 제목\n## 메모\n- 끝나지 않아요\n## 대화록', null],
])('the minutes %j without their notes', (markdown, shown) => {
  expect(withoutNotesSection(markdown)).toBe(shown ?? markdown)
})

test('the menu of a speaker who was matched automatically', () => {
  const speakers = ['앤', '', '수아', 'Tom', '민준'].map((name, n) => ({
    n,
    name,
    auto: true,
    profileId: name,
    seconds: 1,
  }))
  const profiles = ['앤', '벤'].map((name) => ({ id: name, name }) as VoiceProfileView)
  const menu = speakers[0] && speakerNameChoices(speakers[0], speakers, profiles)
  expect(Object.values(menu ?? {}).map((group) => group.map(({ label }) => label))).toEqual([
    ['앤', '이건 나'],
    ['벤'],
    ['화자 2와', '수아와', 'Tom와', '민준과'].map((name) => `${name} 같은 사람`),
  ])
})
