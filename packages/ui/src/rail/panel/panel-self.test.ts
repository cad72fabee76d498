import type { DesktopShell } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { panelSelf } from './panel-self'

const answering = (self: () => unknown) => ({ panels: { self } }) as DesktopShell
const doc = { tool: 'doc', sessionKey: 'project:a.1' }

test.each([
  ['a long title', { ...doc, title: '가'.repeat(150), more: 1 }, { ...doc, title: '가'.repeat(100) }],
  ['no title', doc, { ...doc, title: '' }],
  ['a tool that has no window', { ...doc, tool: 'todos' }, null],
  ['a key with a blank', { ...doc, sessionKey: 'a b' }, null],
  ['a key that is too long', { ...doc, sessionKey: 'a'.repeat(161) }, null],
  ['nothing', null, null],
])('an answer with %s', async (_, answer, self) => {
  expect(await panelSelf(answering(async () => answer))).toEqual(self)
})

test('a window whose question fails is the main window', async () => {
  expect(await panelSelf(answering(() => Promise.reject(new Error('no handler'))))).toBeNull()
})
