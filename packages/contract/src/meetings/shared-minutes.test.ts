/*
 * Checks which headings and speaker lines sharedMinutes accepts, including Windows line ends, a
 * repeated name and the fallback title.
 */
import { expect, test } from 'vitest'
import { sharedMinutes } from './shared-minutes'

/**
 * Local time, as meetingDay reads it, so the expected day holds in every time zone.
 */
const startedAt = new Date(2026, 2, 5, 14, 7).getTime()

test.each([
  [
    '**일시** 3월\n\n# 주간 회의 \n## 메모\n- **00:05** 마감\n  - 00:04 **벤** 금요일\n\n## 대화\n**앤** 00:01\n**벤** 00:09 말\n**앤** 100:05\n',
    '주간 회의',
    ['앤'],
  ],
  ['## 메모\r\n\r\n## 대화\r\n\r\n**앤** 00:01\r\n네\r\n\r\n### 결정\r\n', '결정', ['앤']],
  ['## 메모\n\n## 대화\n\n#태그 **앤** 00:01', '회의록 · 2026-03-05', []],
])('%j is shared as %s', (markdown, title, speakers) => {
  expect(sharedMinutes(markdown, { startedAt })).toEqual({ title, speakers })
})
