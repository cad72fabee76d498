import { type BrowserState, MEET_ORIGIN } from '@pelmoria/contract'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ScriptedView } from '../../../test/support/scripted-view'
import { BrowserHost } from './browser-host'

const RECT = { x: 10, y: 20, width: 300, height: 400 }

let host: BrowserHost
let views: ScriptedView[]
let pushed: BrowserState[]

beforeEach(() => {
  views = []
  pushed = []
  const createView = () => views[views.push(new ScriptedView()) - 1] as ScriptedView
  host = new BrowserHost({ createView, emit: (state) => pushed.push(state) })
})
afterEach(() => void vi.useRealTimers())

/** The view of tab "tN". */
const view = (n: number) => views[n - 1] as ScriptedView
const openTabs = async (count: number) => {
  for (let n = 0; n < count; n++) await host.newTab('a')
}
const ids = (key = 'a') => host.state(key).tabs.map(({ id }) => id)

test('only the front tab of a placed strip is shown, and the tab of an active AI stays drawn', async () => {
  host.setBounds('a', RECT)
  expect(host.has('a')).toBe(false)
  await host.aiNavigate('a', 'shop.example')
  await host.newTab('a')
  host.setBounds('a', { x: 9.6, y: 20.2, width: 300.4, height: 399.5 })
  host.setAi('a', true)
  const viewStates = () => views.map(({ rect, drawn }) => [rect, drawn])
  expect(viewStates()).toEqual([
    [null, true],
    [RECT, false],
  ])
  await host.aiNavigate('a', 'other.example/x')
  expect([host.state('a').url, host.aiOrigin('a')]).toEqual(['', 'https://other.example'])

  host.setAi('a', false)
  host.setBounds('a', { ...RECT, width: 0 })
  expect([viewStates(), host.pageSize('a')]).toEqual([
    [
      [null, false],
      [null, false],
    ],
    null,
  ])
})

test('at twelve tabs the opener, the tab of the AI or the front tab is used', async () => {
  await openTabs(12)
  host.selectTab('a', 't2', { ai: true })
  host.selectTab('a', 't3')
  view(1).page.emit('new-window', 'https://window.example')
  await host.newTab('a', 'ai.example', { ai: true })
  const { tabs, activeTab } = await host.newTab('a', 'person.example')
  expect([tabs.length, activeTab]).toEqual([12, 't3'])
  expect(tabs.slice(0, 3).map(({ url }) => url)).toEqual([
    'https://window.example',
    'https://ai.example',
    'https://person.example',
  ])
})

test('a window of the page of the AI becomes its tab, which falls back to the opener and then to none', () => {
  host.aiContents('a')
  for (const url of ['mailto:kim@naver.com', 'kakaotalk://open', 'about:blank', 'HTTPS://pay.example']) {
    view(1).page.emit('new-window', url)
  }
  expect(host.state('a')).toMatchObject({ tabs: { length: 2 }, activeTab: 't2', aiTab: 't2' })
  view(2).page.emit('gone')
  expect(host.state('a').aiTab).toBe('t1')
  expect(host.closeTab('a', 't1')).toMatchObject({ activeTab: 't3', aiTab: '' })
})

test('a pop-up is a tab that gives way to its opener, and there is none beyond twelve tabs', async () => {
  await openTabs(2)
  host.selectTab('a', 't1', { ai: true })
  const { page } = view(1)
  const takePopup = vi.spyOn(page, 'takePopup').mockImplementation(() => new ScriptedView())
  for (const url of ['kakaotalk://open', 'about:blank']) page.emit('new-window', url)
  expect(host.state('a')).toMatchObject({ tabs: { length: 3 }, activeTab: 't3', aiTab: 't3' })

  // The opener reuses its pop-up: first after a press of the person, then by itself.
  const popup = takePopup.mock.results[0]?.value as ScriptedView
  for (const [pressed, front] of [
    [true, 't3'],
    [false, 't1'],
  ]) {
    host.selectTab('a', 't1')
    vi.spyOn(page, 'run').mockResolvedValue(pressed)
    await popup.page.load('https://pay.example')
    await Promise.resolve()
    expect(host.state('a').activeTab).toBe(front)
  }
  host.selectTab('a', 't3')
  expect(host.closeTab('a', 't3')).toMatchObject({ activeTab: 't1', aiTab: 't1' })

  await openTabs(10)
  for (const url of ['about:blank', 'https://pay.example']) page.emit('new-window', url)
  expect([takePopup.mock.calls.length, ids().length, page.url()]).toEqual([1, 12, 'https://pay.example'])
})

test('a window that was opened for a download gives way to its opener', async () => {
  await openTabs(2)
  host.selectTab('a', 't1', { ai: true })
  view(1).page.emit('new-window', 'https://shop.example/receipt.pdf')
  view(3).page.address = ''
  for (const { page } of views) host.closeIfEmpty(page)
  expect(host.state('a')).toMatchObject({ tabs: [{ id: 't1' }, { id: 't2' }], activeTab: 't1', aiTab: 't1' })
})

test('closing brings the next tab to front, and the last one is replaced in its place', async () => {
  await openTabs(3)
  host.setBounds('a', RECT)
  host.selectTab('a', 't2')
  expect(['t2', 't3', 't1'].map((id) => host.closeTab('a', id)?.activeTab)).toEqual(['t3', 't1', 't4'])
  expect([ids(), view(4).rect, view(1).page.destroyed]).toEqual([['t4'], RECT, true])
  expect([host.closeTab('a', 't1'), host.selectTab('b', 't4')]).toEqual([null, null])

  view(4).page.mayClose = async () => false
  expect(await host.askToClose('a', 't4')).toMatchObject({ activeTab: 't4' })
})

test('no tab is replaced for a removed conversation, or at a quit', async () => {
  await openTabs(2)
  await host.open('b')
  host.forget('a')
  expect([views.map(({ page }) => page.destroyed), pushed.at(-1)?.tabs]).toEqual([[true, true, false], []])
  host.shutdown()
  view(3).page.emit('gone')
  expect([views.length, ids('b')]).toEqual([3, []])
})

test('a load is waited for 15 s at most, and a refused address loads nothing', async () => {
  vi.useFakeTimers()
  expect(await host.open('a', 'file:///etc/passwd')).toMatchObject({ url: '', tabs: { length: 1 } })
  view(1).page.load = () => new Promise(() => {})
  const answered = vi.fn()
  void host.navigate('a', 'slow.example').then(answered)
  await vi.advanceTimersByTimeAsync(14_999)
  expect(answered).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(answered).toHaveBeenCalled()
})

test.for([
  { madeAfter: 20_000, answeredAfter: 35_000 },
  { madeAfter: 600_000, answeredAfter: 40_000 },
])('the wait for a new page is apart from that for its load: %o', async ({ madeAfter, answeredAfter }) => {
  vi.useFakeTimers()
  await host.open('a')
  view(1).page.ready = () => new Promise((made) => setTimeout(made, madeAfter))
  view(1).page.load = () => new Promise(() => {})
  const answered = vi.fn()
  void host.aiNavigate('a', 'slow.example').then(answered)
  await vi.advanceTimersByTimeAsync(answeredAfter - 1)
  expect(answered).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(answered).toHaveBeenCalled()
})

test('the flag of the AI is pushed only when it changes, and its last call is remembered', () => {
  vi.useFakeTimers()
  host.setAi('a', true)
  vi.advanceTimersByTime(5000)
  host.setAi('a', true)
  host.setAi('a', false)
  expect(pushed.map(({ aiActive }) => aiActive)).toEqual([true, false])
  vi.advanceTimersByTime(19_999)
  expect([host.aiRecently('a', 20_000), host.aiRecently('a', 19_999), host.aiRecently('b', 20_000)]).toEqual([
    true,
    false,
    false,
  ])
})

test('the meeting tab is the call on screen, else the newest call', async () => {
  for (const [key, page] of [
    ['a', 'abc-defg-hij'],
    ['b', 'xyz-defg-hij'],
    ['c', 'landing'],
  ] as const) {
    await host.open(key, `${MEET_ORIGIN}/${page}`)
  }
  expect(host.meetTab()).toBe(view(2).page)
  host.setBounds('a', RECT)
  expect(host.meetTab()).toBe(view(1).page)
  host.reset()
  expect(host.meetTab()).toBe(view(2).page)
})

test('a download is work until it ends, and a call while its tab is open', async () => {
  host.trackDownload(Promise.reject(new Error('the disk is full')))
  expect(host.working).toBe(true)
  await vi.waitFor(() => expect(host.working).toBe(false))
  await host.open('a', `${MEET_ORIGIN}/abc-defg-hij`)
  expect(host.working).toBe(true)
  host.closeTab('a', 't1')
  expect(host.working).toBe(false)
})
