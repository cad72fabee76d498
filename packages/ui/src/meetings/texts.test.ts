/*
 * Checks that engine failures and progress become the right Korean sentences.
 */
import { expect, test } from 'vitest'
import { errorText, failedText, startFailureText } from './error-texts'
import { processingText } from './texts'

// Covers a message wrapped by a remote call and a code with a suffix after the colon.
// `constructor` must come back unchanged, although a plain object lookup would find an inherited
// property of that name.
test.each([
  ['invalid_meeting_note', '메모는 1~2000자로 써 주세요'],
  ['invalid_meeting_id', '요청이 올바르지 않아요 (invalid_meeting_id)'],
  ['meeting_worker_exited:1', '처리하던 중에 멈췄어요'],
  ["Error invoking remote method 'engine:call': TypeError: meeting_not_found", '회의를 찾을 수 없어요'],
  ['not_member', '들어가 있지 않은 방에는 올릴 수 없어요'],
  ['constructor', 'constructor'],
])('the failure %s', (message, text) => {
  expect(errorText(new Error(message))).toBe(text)
})

test('a full disk is not blamed on the microphone', () => {
  const full = '디스크가 가득 차서 저장하지 못했어요'
  expect(startFailureText(new Error(full), false)).toBe(full)
})

test('missing models are no failure of the meeting', () => {
  expect(failedText('meeting_models_missing')).toMatch(/^받아쓰기 모델이 아직 없어요/)
  expect(failedText('meeting_audio_missing')).toBe('회의록을 만들지 못했어요 — 녹음 파일이 없어요')
})

// 1 of 3 gives 33%, and 90 seconds round up to 2 minutes. A total of 0 must give 0% instead of
// NaN, and an estimate of 0 is left out.
test.each([
  [{ stage: 'stt', done: 1, total: 3, etaSec: 90 }, '받아쓰는 중 33% · 약 2분'],
  [{ stage: 'diarize', done: 0, total: 0, etaSec: 0 }, '화자 나누는 중 0%'],
] as const)('the progress %o', (progress, text) => {
  expect(processingText({ progress: { meetingId: 'm', ...progress }, capped: true })).toBe(
    `2시간이 되어 녹음을 멈췄어요 · 회의록 만드는 중 — ${text}`,
  )
})
