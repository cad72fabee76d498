/*
 * Drives `AppStore` on settings in a temporary database and checks which apps are on, what is
 * written back and what is logged. `setUp` takes the stored choice as raw text, and a function
 * that answers for earlier use. The store reads both at the first question and then keeps its
 * state, so a test has to prepare everything before it calls `on()` or `set`.
 */
import type { AppId } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { tempDb } from '../../testing/temp-db'
import { Settings } from '../core'
import { AppStore } from './app-store'
import type { AppUse } from './used-apps'

const NOTHING: AppUse = {
  image: false,
  video: false,
  tax: false,
  dispatch: false,
  cards: false,
  slides: false,
  meeting: false,
}

/**
 * Without `stored` the key stays unset, which differs from storing an unusable value such as `[]`.
 */
const setUp = (stored?: string, used: () => AppUse = () => NOTHING) => {
  const settings = new Settings(tempDb())
  if (stored !== undefined) settings.set('apps.installed', stored)
  const log = vi.fn()
  const changed = vi.fn()
  const apps = new AppStore({ settings, used, changed, log })
  const on = () => apps.list().flatMap(({ id, installed }) => (installed ? id : []))
  return { apps, on, log, changed, stored: () => JSON.parse(settings.get('apps.installed') ?? 'null') }
}

// `[]` is valid JSON but not a record, so it counts as no choice at all and the search for earlier
// use decides.
test('the first look begins with what was used, once', () => {
  const used = vi.fn(() => ({ ...NOTHING, image: true, slides: true }))
  const { on, log, stored } = setUp('[]', used)
  expect([on(), on()]).toEqual([
    ['image', 'slides'],
    ['image', 'slides'],
  ])
  expect(stored()).toEqual({ ...NOTHING, image: true, slides: true })
  // The second look is answered from the state in memory, so neither the search nor the log entry
  // is repeated.
  expect([used.mock.calls.length, log.mock.calls.length]).toEqual([1, 1])
})

test('apps that came later join an earlier choice', () => {
  // `"yes"` is not `true`, so video stays off although it was used: earlier use counts only for
  // ids that the stored choice lacks. Here these are slides, which is on regardless, and meeting,
  // which is on because it was used.
  const earlier = '{"image":true,"video":"yes","tax":true,"dispatch":false,"cards":false}'
  const { on, stored } = setUp(earlier, () => ({ ...NOTHING, video: true, meeting: true }))
  expect(on()).toEqual(['image', 'tax', 'slides', 'meeting'])
  expect(stored()).toMatchObject({ meeting: true })
})

test('when nobody can tell what was used, what is useful is on', () => {
  const { on, log } = setUp(undefined, () => {
    throw new Error('disk full')
  })
  expect(on()).toEqual(['image', 'video', 'slides', 'meeting'])
  expect(log).toHaveBeenCalledWith('apps.detect-failed', null, { error: 'Error: disk full' })
})

test('an app is switched on and off, and its skill with it', () => {
  const { apps, on, changed, stored } = setUp()
  const list = apps.set('video', true)
  expect(changed).toHaveBeenCalledWith(list)
  // Video alone is enough for the picture tools.
  expect([on(), apps.imageTools]).toEqual([['video'], true])
  // Video is missing here because it is on; dispatch, cards and meeting are missing because they
  // have no skill to deny.
  expect(apps.deniedSkills).toEqual([
    'Skill(pelmoria:imagepelmoria)',
    'Skill(pelmoria:taxpelmoria)',
    'Skill(pelmoria:slidepelmoria)',
  ])
  apps.set('video', false)
  expect(stored()).toEqual(NOTHING)
  // Each plain object inherits `constructor`, so a lookup by key would find it. The check against
  // `APP_IDS` does not.
  expect(() => apps.set('constructor' as AppId, true)).toThrow('알 수 없는 앱이에요 · constructor')
})
