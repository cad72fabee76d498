/*
 * Asks one `MainPcMemo` with a live source, then a second one on the same settings whose source
 * gives null, as after a restart offline. `Me/Shop` against `me/shop` shows that case is ignored.
 */
import { expect, test } from 'vitest'
import { tempDb } from '../../../testing/temp-db'
import { Settings } from '../../core'
import { MainPcMemo } from './main-pc-memo'

test.each([
  [false, { repo: 'Me/Shop' }, true],
  [true, { repo: 'Me/Shop' }, false],
  [false, { repo: 'me/other' }, false],
  [false, null, false],
  [false, undefined, false],
])(
  'main PC %j, remote %j: elsewhere %j, also after a restart without network',
  (isMain, remote, expected) => {
    const settings = new Settings(tempDb())
    const memo = new MainPcMemo(settings, () => ({ isMain, mainProjects: ['me/shop'] }))
    expect(memo.elsewhere('/shop', remote)).toBe(expected)

    // No remote is passed below, so the answer can come only from the stored memo.
    const offline = new MainPcMemo(settings, () => null)
    expect(offline.elsewhere('/shop')).toBe(expected)
    offline.forget()
    expect([offline.elsewhere('/shop'), settings.get('pm.main')]).toEqual([false, undefined])
  },
)
