import { MEET_ORIGIN } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { ScriptedPage } from '../../../test/support/scripted-view'
import type { PermissionRequest } from '../platform'
import { denyPermissions } from './permissions'

const CALL = `${MEET_ORIGIN}/abc-defg-hij`
const MIC: PermissionRequest = { kind: 'media', url: CALL, mainFrame: true, mediaTypes: ['audio'] }

const onMeet = (answer: (page: ScriptedPage) => Promise<boolean> = async () => true) => {
  const page = Object.assign(new ScriptedPage(), { address: CALL })
  const askMic = vi.fn(() => answer(page))
  const onMicChange = vi.fn()
  return { page, askMic, onMicChange, ...denyPermissions({ askMic, onMicChange }) }
}

test.each<[Partial<PermissionRequest>, boolean]>([
  [{ kind: 'clipboard-sanitized-write' }, true],
  [{ kind: 'geolocation' }, false],
  [{ mediaTypes: ['audio', 'video'] }, false],
  [{ mediaTypes: [] }, false],
  [{ mainFrame: false }, false],
  [{ url: 'https://meet.google.com.evil.example' }, false],
])('%j is answered %s without a question', async (change, allowed) => {
  const { page, permit, askMic } = onMeet()
  expect([await permit(page, { ...MIC, ...change }), askMic.mock.calls]).toEqual([allowed, []])
})

test('the person is asked once, and the microphone is held until the tab leaves Meet', async () => {
  const { page, permit, askMic, micHeld, onMicChange } = onMeet()
  expect(await Promise.all([permit(page, MIC), permit(page, MIC)])).toEqual([true, true])
  await page.load(`${MEET_ORIGIN}/landing`)
  expect([await permit(page, MIC), askMic.mock.calls]).toEqual([true, [[CALL]]])
  await page.load('https://other.example')
  expect([micHeld(page), onMicChange.mock.calls.length]).toEqual([false, 2])
})

test.each<[string, (page: ScriptedPage) => Promise<boolean>]>([
  ['a no', async () => false],
  ['a question that fails', () => Promise.reject(new Error('no window'))],
  ['a yes after the page has left', (page) => page.load('https://other.example').then(() => true)],
])('%s grants nothing', async (_, answer) => {
  const { page, permit, micHeld } = onMeet(answer)
  expect([await permit(page, MIC), micHeld(page)]).toEqual([false, false])
})
