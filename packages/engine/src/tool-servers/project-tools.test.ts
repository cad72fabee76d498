/*
 * Checks how tool and connector switches are stored: the stored text itself, what is read back
 * from it, and that bad input or bad stored data has no effect.
 */
import { expect, test } from 'vitest'
import { tempDb } from '../../testing/temp-db'
import { Settings } from '../core'
import { connectorsOn, readProjectTools, setConnectors, setProjectTools } from './project-tools'

test('only what is off is stored, for each project and for the assistant apart', () => {
  const settings = new Settings(tempDb())
  // 'no' is not a boolean, so `image` keeps its earlier state, which is on. The stored order
  // follows the list of known ids, not this object.
  setProjectTools(settings, 'a', { tax: false, ui: false, image: 'no' })
  expect(settings.get('project_tools.a')).toBe('{"ui":false,"tax":false}')
  expect(readProjectTools(settings, 'a')).toMatchObject({ ui: true, tax: true, image: false })
  setProjectTools(settings, 'a', { ui: true, tax: true })
  expect(settings.get('project_tools.a')).toBe('{}')

  setConnectors(settings, null, true)
  expect([connectorsOn(settings, null), connectorsOn(settings, 'a')]).toEqual([true, false])
  expect(settings.get('connectors.zun')).toBe('{"claudeAi":true}')
})

test.each([
  [undefined, '알 수 없는 도구예요 · undefined'],
  [{ ui: false, mail: false }, '알 수 없는 도구예요 · mail'],
])('refuses %j as a whole', (tools, why) => {
  // `ui` is valid in the second case, but the unknown `mail` stops the write for both.
  const settings = new Settings(tempDb())
  expect(() => setProjectTools(settings, null, tools)).toThrow(why)
  expect(settings.get('project_tools.zun')).toBeUndefined()
})

test.each(['{"ui":0}', '[false]', 'off'])('a stored %s switches nothing off', (stored) => {
  const settings = new Settings(tempDb())
  // Just an exact false under a tool's id counts as off, so 0 does not.
  settings.set('project_tools.a', stored)
  expect(Object.values(readProjectTools(settings, 'a'))).not.toContain(true)
})
