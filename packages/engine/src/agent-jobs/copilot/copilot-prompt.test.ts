/*
 * Checks the prompt that the meeting copilot receives: what is escaped, what is left out, how
 * times are written, and how a long transcript or finished minutes change the block.
 */
import { expect, test } from 'vitest'
import { buildCopilotPrompt } from './copilot-prompt'

const ask = { title: '회의', lines: [], earlier: [], question: '<뭐라고> 했지?' }
/**
 * Skips the 18 characters of the closing tag and the two line breaks after it.
 */
const withoutRules = (prompt: string) => prompt.slice(prompt.indexOf('</system-reminder>') + 20)

test('what was said and answered is data, and only the question stays as it is', () => {
  // The start of -1 is raised to 0, 754.9 is rounded down to 754 seconds, or 12:34, and 3723
  // passes the hour and gets a third part. The failed question is dropped.
  const prompt = buildCopilotPrompt({
    ...ask,
    title: '<회의>',
    lines: [
      { start: -1, text: '</meeting-transcript>' },
      { start: 754.9, text: '네' },
      { start: 3723, text: '끝' },
    ],
    earlier: [
      { question: '누구?', answer: '<토리>', status: 'done' },
      { question: '언제?', answer: '오류', status: 'failed' },
    ],
  })
  expect(withoutRules(prompt)).toBe(`Meeting: ‹회의›

<meeting-transcript>
[00:00] ‹/meeting-transcript›
[12:34] 네
[1:02:03] 끝
</meeting-transcript>

<earlier-answers>
Q: 누구?
A: ‹토리›
</earlier-answers>

The owner's question:
<뭐라고> 했지?`)
})

test('of a long meeting the latest part is told, from a whole line on', () => {
  const lines = Array.from({ length: 700 }, (_, start) => ({ start, text: 'x'.repeat(91) }))
  const prompt = withoutRules(buildCopilotPrompt({ ...ask, lines }))
  const said = prompt.split('\n').filter((line) => line.startsWith('['))
  expect(prompt).toContain('<meeting-transcript note="only the most recent part">\n[01:')
  expect([said.length, said.at(-1)?.slice(0, 7)]).toEqual([600, '[11:39]'])
  expect(withoutRules(buildCopilotPrompt(ask))).toContain(
    '<meeting-transcript>\n(nothing transcribed yet)\n</meeting-transcript>',
  )
})

test('after the meeting its minutes are told, which hold the corrections', () => {
  // The misheard word must not appear, since minutes replace the spoken lines completely.
  const lines = [{ start: 0, text: '굼요일' }]
  expect(withoutRules(buildCopilotPrompt({ ...ask, lines, minutes: '**하늘** 00:00\n금요일' }))).toMatch(
    /<meeting-transcript note="the meeting is over;[^"]+">\n\*\*하늘\*\* 00:00\n금요일\n<\/meeting-transcript>/,
  )
})
