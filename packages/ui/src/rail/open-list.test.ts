import { expect, test } from 'vitest'
import { type OpenList, withoutTool, withTool } from './open-list'

test.each([
  ['todos files todos', 'files'],
  ['todos files side info', 'files side info'],
  ['terminal doc', 'doc terminal'],
  ['doc sheet image terminal', 'sheet image terminal'],
  ['doc sheet terminal image', 'sheet image terminal'],
  ['terminal doc sheet image terminal', 'sheet image'],
])('pressing %s leaves %s', (pressed, left) => {
  const open = pressed.split(' ').reduce<OpenList>((now, id) => {
    const change = now.some((tool) => tool.id === id) ? withoutTool : withTool
    return change(now, { id, layout: id === 'terminal' ? 'bottom' : undefined })
  }, [])
  expect(open.map(({ id }) => id).join(' ')).toBe(left)
})

test('the tab that the person works in is not the one that closes', () => {
  const open = ['slides', 'doc', 'sheet'].map((id) => ({ id }))
  expect(withTool(open, { id: 'canvas' }, 'slides').map(({ id }) => id)).toEqual([
    'slides',
    'sheet',
    'canvas',
  ])
})

test('a tab that news have opened turns to the next ones while it is still loading', () => {
  const open = withTool([], { id: 'canvas', behind: true, focus: 'system' })
  expect(withTool(open, { id: 'canvas', behind: true, focus: 'design' })).toEqual([
    { id: 'canvas', behind: true, focus: 'design' },
  ])
})
