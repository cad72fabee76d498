import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, test, vi } from 'vitest'
import type { Session } from './devtools'
import { PageStorage } from './page-storage'

test('only until a page has loaded does a new window get what windows of another kind have kept', async () => {
  const profile = tempFolder()
  const copy = { origin: 'isolated-app://a', items: { draft: '가' } }
  writeFileSync(path.join(profile, 'pelmoria-page-storage.json'), JSON.stringify(copy))
  const storage = await PageStorage.read(profile)
  const openWindow = () => {
    const listeners = new Map<string, () => void>()
    const send = vi.fn((_method: string) => Promise.resolve({}))
    const session = { send, on: (event: string, run: () => void) => listeners.set(event, run) }
    const page = { id: '', session: session as unknown as Session, closed: new Promise<void>(() => {}) }
    storage.follow(page, 'http://plain')
    return {
      load: () => listeners.get('Page.loadEventFired')?.(),
      restores: send.mock.calls.some(([method]) => method === 'Page.addScriptToEvaluateOnNewDocument'),
    }
  }
  const closedAtOnce = openWindow()
  const first = openWindow()
  first.load()
  expect([closedAtOnce, first, openWindow()].map(({ restores }) => restores)).toEqual([true, true, false])
})
