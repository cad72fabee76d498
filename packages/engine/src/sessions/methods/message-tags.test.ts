/*
 * Checks how tags and the sub-agent note are built from message fields that may have the wrong
 * type or form.
 */
import { expect, test } from 'vitest'
import { messageTags, subagentNote } from './message-tags'

const message = (tags: object) => ({ key: 'project:1', text: '해 줘', ...tags })

test('tags are kept once each and only when they can be meant', () => {
  // The repeated 'a' and the number go; 'pc 1' goes because of its space.
  const projects = ['a', 'a', 3, 'b']
  expect(messageTags(message({ projects, computers: ['pc 1', 'pc-2', 'pc-2'] }))).toEqual([
    'a',
    'b',
    'computer:pc-2',
  ])
  expect(messageTags(message({ projects: Array.from({ length: 25 }, (_, n) => `p${n}`) }))).toHaveLength(20)
  expect(messageTags(message({ projects: 'a' }))).toEqual([])
})

test('the note about a sub-agent cannot be told more than its id and one line', () => {
  // The quote and the line break in the title each become a space, so neither can end the quoted
  // name early.
  const note = subagentNote(message({ subagent: { id: 'a612', title: '찾"기\n]' } }))
  expect(note).toContain('하위 에이전트 "찾 기 ]"(agent id: a612) 화면에서')
  expect(note.endsWith(']\n\n')).toBe(true)
  expect(
    [{ id: 'a 1' }, { id: 7 }, undefined].map((subagent) => subagentNote(message({ subagent }))),
  ).toEqual(['', '', ''])
})
