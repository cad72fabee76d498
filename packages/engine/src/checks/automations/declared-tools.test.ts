/*
 * Checks the card shown for saving and removing an automation, with the tools looked up through
 * `OwnTools` by their full names.
 */
import { expect, test } from 'vitest'
import { OwnTools } from '../../approvals'
import { automationTools } from './declared-tools'

const ownTools = new OwnTools()
// Only 'a' is stored, so 'b' shows as missing. The double space in its event must come out as one.
ownTools.add(
  'automations',
  automationTools((id) => (id === 'a' ? { title: '백업', after: '빌드  끝' } : null)),
)

test.each([
  [
    'save',
    { id: 'a', schedule: ' 0  9 * * * ', prompt: ' 정리해 줘 ' },
    "바꿀 자동화: 백업 · '빌드 끝' 일이 끝날 때마다\n언제: 매일 09:00 (0 9 * * *)\n할 일:\n정리해 줘",
  ],
  ['save', { after: '배포', prompt: 'x' }, "언제: '배포' 일이 끝날 때마다\n할 일:\nx"],
  ['remove', { id: 'b' }, '지울 자동화: 없음 (b)'],
])('the card of %s with %o says what becomes of the automation', (tool, input, card) => {
  const own = ownTools.find(`mcp__automations__automation_${tool}`, input)
  // Without an id the first line is '', which the filter drops.
  expect(own?.more?.(input, { cwd: '' }).filter(Boolean).join('\n')).toBe(card)
})
