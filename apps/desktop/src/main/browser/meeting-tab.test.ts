import { expect, test } from 'vitest'
import { ScriptedPage } from '../../../test/support/scripted-view'
import { createMeetingTab } from './meeting-tab'

test('an arming allows one start within five seconds, and needs a call', async () => {
  const call = new ScriptedPage()
  call.run = async <T>(code: string) => (code.endsWith('.next()') ? new Promise<T>(() => {}) : (48_000 as T))
  let page: ScriptedPage | null = null
  let time = 1000
  const { find, arm, start } = createMeetingTab({ meetTab: () => page, onSound: () => {}, now: () => time })
  expect([find(), arm()]).toEqual([null, false])
  page = call
  expect([await start(), arm(), await start(), await start()]).toEqual([false, true, true, false])
  arm()
  time += 5000
  expect(await start()).toBe(false)
})
