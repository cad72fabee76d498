import { createContext, runInContext } from 'node:vm'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, test } from 'vitest'
import type { Session } from './devtools'
import { PageStorage } from './page-storage'

type Items = Record<string, string>

/** Like the browser's storage, whose items are its own properties. */
const METHODS = {
  getItem(this: Items, name: string) {
    return this[name] ?? null
  },
  setItem(this: Items, name: string, text: string) {
    this[name] = text
  },
  removeItem(this: Items, name: string) {
    delete this[name]
  },
}
const storageOf = (items: Items): Items => Object.assign(Object.create(METHODS), items)

/** Opens a window on this storage of its origin, and loads its page. */
const openWindow = (storage: PageStorage, origin: string, localStorage: Items): void => {
  const page = createContext({ localStorage, location: { origin } })
  runInContext('globalThis.top = globalThis', page)
  const listeners = new Map<string, () => void>()
  const session = {
    send: async (_method: string, params?: { source?: string; expression?: string }) => ({
      result: { value: runInContext(params?.source ?? params?.expression ?? '', page) },
    }),
    on: (event: string, run: () => void) => listeners.set(event, run),
  }
  storage.follow(
    { id: '', session: session as unknown as Session, closed: new Promise<void>(() => {}) },
    origin,
  )
  listeners.get('Page.loadEventFired')?.()
}

const TEXT = 'pelmoria.kept.0:c1:text'
const NOTE = 'pelmoria.kept.0:m1:note'

test('windows of another kind get what the last ones have kept, and only what went along can disappear', async () => {
  const profile = tempFolder()
  const installed = storageOf({ [TEXT]: '"전"', [NOTE]: '"메모"', view: 'radar' })
  const plain = storageOf({})

  // The first start of this version: the installed app's storage was never copied.
  let storage = await PageStorage.read(profile)
  openWindow(storage, 'http://plain', plain)
  Object.assign(plain, { [TEXT]: '"후"', view: 'list' })
  await storage.save()

  storage = await PageStorage.read(profile)
  openWindow(storage, 'isolated-app://a', installed)
  expect(installed).toMatchObject({
    [TEXT]: '"후"',
    [`${TEXT}-older`]: '"전"',
    [NOTE]: '"메모"',
    view: 'list',
  })
  delete installed[TEXT] // sent
  openWindow(storage, 'isolated-app://a', installed)
  expect(installed).not.toHaveProperty([TEXT])
  await storage.save()
  installed[NOTE] = '"메모 2"' // and the browser ends before the next copy

  storage = await PageStorage.read(profile)
  openWindow(storage, 'http://plain', plain)
  expect(plain).not.toHaveProperty([TEXT])
  expect(plain).toMatchObject({ [`${TEXT}-older`]: '"전"', [NOTE]: '"메모"' })
  delete plain[`${TEXT}-older`]
  await storage.save()

  storage = await PageStorage.read(profile)
  openWindow(storage, 'isolated-app://a', installed)
  expect(installed).not.toHaveProperty([`${TEXT}-older`])
  expect(installed).toMatchObject({ [NOTE]: '"메모"', [`${NOTE}-older`]: '"메모 2"' })
})
