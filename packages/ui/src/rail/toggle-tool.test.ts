import { expect, test } from 'vitest'
import { toggleTool } from './toggle-tool'

test('the oldest tab makes room for a fourth, and a press on an open one closes it', () => {
  const open = ['a', 'b', 'c', 'd'].reduce(toggleTool, [] as readonly string[])
  expect(open).toEqual(['b', 'c', 'd'])
  expect(toggleTool(open, 'c')).toEqual(['b', 'd'])
})
