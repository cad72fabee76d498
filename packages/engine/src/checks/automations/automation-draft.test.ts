/*
 * Checks both halves of drafting: which AI answers `parseDraft` accepts, and what `draftPrompt`
 * tells the AI.
 */
import { expect, test } from 'vitest'
import { draftPrompt, parseDraft } from './automation-draft'

const EVENTS = new Map([['release', '릴리스']])
/**
 * `more` is spread last, so a case overrides single fields of a valid draft. The extra spaces show
 * that values are trimmed.
 */
const json = (more: object) =>
  JSON.stringify({ title: ' 백업 ', schedule: '0  9 * * 1', prompt: '해 줘', ...more })

// In the first case the last object has no valid cron, so the earlier one wins. In the second both
// are valid and the later one wins.
test.each([
  [
    `\`\`\`json\n${json({})}\n\`\`\` { ${json({ schedule: '매일' })}`,
    { title: '백업', scheduleText: '매주 월 09:00' },
  ],
  [`{ 처음: ${json({})} 아니 ${json({ title: '둘째' })}`, { title: '둘째', schedule: '0 9 * * 1' }],
  [json({ prompt: '"}" 와 {' }), { prompt: '"}" 와 {' }],
  [json({ after: 'release' }), { after: 'release', schedule: '', scheduleText: '릴리스이(가) 끝난 뒤' }],
])('the answer %s is a draft', (answer, draft) => expect(parseDraft(answer, EVENTS)).toMatchObject(draft))

// The last answer nests a valid draft in another object, which does not count.
test.each(['모르겠어요', json({ after: 'made-up' }), json({ prompt: ' ' }), `{"draft": ${json({})}}`])(
  'the answer %s is none',
  (answer) => expect(() => parseDraft(answer, EVENTS)).toThrow('문장을 자동화로 바꾸지 못했어요'),
)

test('the AI learns the time, and of events only where there are some, and gets 1000 characters', () => {
  // Months count from 0, so 11 is December.
  const now = new Date(2026, 11, 28, 0, 30).getTime()
  expect(draftPrompt('가', EVENTS, now)).toContain('\n  - "release": 릴리스\n')
  expect(draftPrompt('가', new Map(), now)).not.toContain('after')
  expect(draftPrompt('가', EVENTS, now)).toContain('지금은 2026년 12월 28일 월요일 00:30이에요')
  expect(draftPrompt('가'.repeat(1001), EVENTS, now)).toMatch(/\n\n<문장>\n가{1000}\n<\/문장>$/)
})
