/*
 * Drives the login capture through a scripted tab under fake timers, from the page script's report
 * to the answer on the offer. A submitted form must survive the navigation that follows it before
 * an offer appears, while a "spa" report leads to one at once. The harness holds the capture
 * script's promise open until a test reports a sign-in, and flags in a shared object decide what
 * the capture learns about its surroundings. Waits are chosen to land exactly on or just beyond
 * the time limits.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ScriptedPage } from '../../../../test/support/scripted-view'
import { CAPTURE_JS } from '../page-scripts/capture'
import { siteOf } from '../page-scripts/in-page/sign-in-watcher.js'
import { VaultCapture } from './vault-capture'

const SITE = 'https://shop.example'
/**
 * A report must carry the origin of the page it comes from, or the capture drops it.
 */
const TYPED = { origin: SITE, username: 'minji', password: 'salt' }

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

const watchedTab = async () => {
  const world = { form: false, front: true, ai: false, filled: false }
  const vault = {
    wanted: vi.fn(() => true),
    check: vi.fn((): { kind: 'new'; name: string } | { kind: 'update'; id: string; name: string } => ({
      kind: 'new',
      name: 'shop',
    })),
    save: vi.fn((): { ok: true } | { ok: false; why: string } => ({ ok: true })),
    never: vi.fn(() => true),
  }
  const emit = vi.fn()
  const capture = new VaultCapture({
    vault: () => vault,
    emit,
    filledByVault: () => world.filled,
    isFront: () => world.front,
    aiDriving: () => world.ai,
  })
  const page = new ScriptedPage()
  const watchers: ((report: unknown) => void)[] = []
  // The capture script stays pending until a test resolves it. Other scripts, such as the check
  // for a repeated sign-in form, get the `form` flag as their answer.
  page.run = async <T>(code: string) =>
    (code === CAPTURE_JS ? await new Promise<unknown>((resolve) => watchers.push(resolve)) : world.form) as T
  capture.watch('a', page)
  await page.load(`${SITE}/login`)
  // Ages the login page's own navigation past the 3000 ms window, so that a form sent now is not
  // taken for the cause of it.
  await wait(5000)
  const report = async (how: string, more = {}) => {
    watchers.pop()?.({ ...TYPED, how, ...more })
    // Lets the pending promises run without moving the clock, so the report is handled and the
    // next watcher is armed before the test goes on.
    await wait(0)
  }
  return { world, vault, emit, capture, page, watchers, report, offer: () => capture.offerFor('a', page) }
}
type Tab = Awaited<ReturnType<typeof watchedTab>>

test('a sent form is offered once the next page has stood for a second, without its password', async () => {
  const { page, report, offer, emit } = await watchedTab()
  await report('submit')
  await page.load(`${SITE}/wait`)
  // 900 ms is within the 1000 ms allowed for a redirect, so the second load continues the same
  // sign-in and restarts the one-second wait.
  await wait(900)
  await page.load(`${SITE}/home`) // a redirect
  await wait(999)
  expect(offer()).toBeNull()
  await wait(1)
  expect(offer()).toEqual({ id: 'o1', origin: SITE, username: 'minji', update: false, name: 'shop' })
  expect(emit).toHaveBeenCalledExactlyOnceWith('a')
})

// Front tab and AI use are checked both when the form is reported and when the login is confirmed,
// so a change in between still prevents the offer. In the third case the extra start uses up the
// form's one navigation, and the load that follows then discards the login.
test.each<[string, (tab: Tab) => unknown]>([
  ['the site draws its form again', ({ world }) => (world.form = true)],
  ['the navigation comes too late to be its own', () => wait(3001)],
  ['another navigation comes before the first commits', ({ page }) => page.emit('started')],
  ['the tab is no longer in front', ({ world }) => (world.front = false)],
  ['the AI has begun to drive', ({ world }) => (world.ai = true)],
])('no offer for a sent form when %s', async (_case, happen) => {
  const tab = await watchedTab()
  await tab.report('submit')
  await happen(tab)
  await tab.page.load(`${SITE}/home`)
  await wait(2000)
  expect(tab.offer()).toBeNull()
})

test.each([
  { origin: 'https://other.example' },
  { username: ' ' },
  { username: 'a'.repeat(257) },
  { password: '' },
  { password: 'a\0b' },
  { how: 'guess' },
])('a report with %j is dropped, and the next one is heard', async (more) => {
  const { report, offer } = await watchedTab()
  await report('spa', more)
  expect(offer()).toBeNull()
  await report('spa')
  expect(offer()).not.toBeNull()
})

test('a password that the vault filled is not offered, and an unwanted site is not watched', async () => {
  const { world, vault, page, watchers, report, offer } = await watchedTab()
  world.filled = true
  // Set before the report because the capture arms itself again right after handling one.
  // Otherwise a new watcher would be left in the list.
  vault.wanted.mockReturnValue(false)
  await report('spa')
  await page.load(SITE)
  expect([offer(), watchers]).toEqual([null, []])
})

// The age must be strictly below 300,000 ms. At the limit the username is empty, so no offer is
// made at all.
test.each([
  [299_999, 'first'],
  [300_000, undefined],
])('the username of a first step, %i ms later: %s', async (ms, username) => {
  const { report, offer } = await watchedTab()
  await report('username', { username: ' first ', password: '' })
  await wait(ms)
  await report('spa', { username: '' })
  expect(offer()?.username).toBe(username)
})

test.each<[string, (tab: Tab) => unknown]>([
  ['after three minutes', () => wait(165_000)],
  [
    'when its tab later goes to another site',
    ({ page }) => wait(1).then(() => page.load('https://else.example')),
  ],
  ['when another tab comes to front', ({ capture }) => capture.offerFor('a', new ScriptedPage())],
  ['with its tab', ({ page }) => page.emit('gone')],
  ['when it is dismissed', ({ capture }) => capture.answer('a', 'o1', 'dismiss')],
])('an offer ends %s', async (_case, end) => {
  const tab = await watchedTab()
  await tab.report('spa')
  // A change of site ends an offer only after more than 15,000 ms, so this load at exactly that
  // age keeps it. One more millisecond ends it in the second case, and 165,000 more complete the
  // three minutes in the first.
  await wait(15_000)
  await tab.page.load('https://mail.example')
  expect(tab.offer()).not.toBeNull()
  await end(tab)
  expect(tab.capture.answer('a', 'o1', 'save')).toEqual({ ok: false, why: '이 제안은 이미 끝났어요' })
  expect(tab.vault.save).not.toHaveBeenCalled()
})

test('a refused save keeps the offer; an update names the kept login; "never" lists the site', async () => {
  const { capture, vault, report, offer } = await watchedTab()
  await report('spa')
  expect(capture.answer('b', 'o1', 'save').ok).toBe(false)
  vault.save.mockReturnValueOnce({ ok: false, why: 'taken' })
  expect(capture.answer('a', 'o1', 'save')).toEqual({ ok: false, why: 'taken' })
  expect(capture.answer('a', 'o1', 'save', ' mine ')).toEqual({ ok: true })
  // The vault receives its own object, so the password is still there after the offer has blanked
  // its copy.
  expect(vault.save).toHaveBeenLastCalledWith({ ...TYPED, name: 'mine' })

  vault.check.mockReturnValue({ kind: 'update', id: 'v1', name: 'mine' })
  await report('spa', { password: 'new' })
  // Without a name in the answer, the save uses the one from the vault's check, here "mine".
  capture.answer('a', 'o2', 'save')
  expect(vault.save).toHaveBeenLastCalledWith({ ...TYPED, password: 'new', name: 'mine', id: 'v1' })

  await report('spa')
  capture.answer('a', 'o3', 'never')
  expect(vault.never).toHaveBeenCalledWith(SITE)
  expect(offer()).toBeNull()
})

// Under "co.kr" a site keeps three labels, while "co.com" counts as a site itself. A bare suffix
// and an IP address stay whole.
test.each([
  ['api.shop.example', 'shop.example'],
  ['login.bank.co.kr', 'bank.co.kr'],
  ['a.b.co.com', 'co.com'],
  ['co.kr', 'co.kr'],
  ['10.0.0.1', '10.0.0.1'],
])('%s belongs to the site %s', (host, site) => {
  expect(siteOf(host)).toBe(site)
})
