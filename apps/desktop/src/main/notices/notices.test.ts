/*
 * Runs the notices against a recording platform, whose windows, notices and pushes the tests read
 * and trigger. Most tests use open(), which starts the notices with a mocked engine call and then
 * opens a main window; the last one goes through the real start-up with a scripted agent. An
 * approval either becomes a card in the pop-up or, with the pop-up switched off, a system notice.
 * What the main window reports as viewed counts only while it has the focus.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Approval, PopupCard } from '@pelmoria/contract'
import type { Engine, EngineWorld } from '@pelmoria/engine'
import { ScriptedAgent } from '@pelmoria/engine/testing/scripted-agent'
import '@pelmoria/engine' // loaded early, or its loading would count as test time
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, onTestFinished, test, vi } from 'vitest'
import { RecordingPlatform, type RecordingWindow } from '../../../test/support/recording-platform'
import { Shell } from '../shell'
import { startUp } from '../start-up'
import { startShellNotices, Whereabouts } from '.'

const open = async ({ background = false, stored = '' } = {}) => {
  const dataDir = tempFolder()
  // Must be written before the notices start, because the settings read the file just once, at
  // creation.
  if (stored) writeFileSync(path.join(dataDir, 'notices.json'), stored)
  const platform = new RecordingPlatform(dataDir)
  const shell = new Shell(platform, background)
  // Knows one project, so a card can show its name; every other method, approval.decide included,
  // succeeds.
  const call = vi.fn(async (method: string, _params: object) =>
    method === 'project.list' ? { projects: [{ id: 'shop', name: '가게' }] } : { ok: true },
  )
  const engine = () => ({ call }) as Pick<Engine, 'call'>
  const notices = startShellNotices({
    shell,
    dataDir,
    engine,
    remote: Promise.resolve(undefined),
    person: new Whereabouts(),
  })
  await shell.openFirst(() =>
    platform.openWindow({ page: '', title: '', width: 1, height: 1, background: '' }),
  )

  /** Reports an approval as the engine does: first its notice, then its event. */
  const wait = (id: string, sessionKey = 'project:1', title = '메뉴') => {
    notices.waiting({ approvalId: id, sessionKey, projectId: 'shop', tool: 'Bash', title, body: '?' })
    const approval: Approval = { id, sessionKey, tool: 'Bash', summary: '', input: {}, status: 'pending' }
    notices.onEvent({ type: 'approval.requested', approval })
  }
  // Polls because the pop-up is made asynchronously. The title tells it from the main window.
  const popupWindow = () =>
    vi.waitFor(() => {
      expect(platform.windows.at(-1)).toMatchObject({ title: '승인 요청 — pelmoria', visible: true })
      return platform.windows.at(-1) as RecordingWindow
    })
  return {
    dataDir,
    platform,
    notices,
    call,
    wait,
    popupWindow,
    window: platform.windows[0] as RecordingWindow,
  }
}

/**
 * Sends approvals to the system notices instead of cards. The switches that are not named stay on.
 */
const NO_POPUP = { stored: '{"popup": false}' }

test('a pairing request is a notice until it ends, unless the person is at the window', async () => {
  const { platform, window, notices } = await open()
  const ask = (id: string, label: string) =>
    notices.onEvent({ type: 'remote.pairing', request: { id, label, code: '123456', expiresAt: 0 } })
  // The label is joined into one line and cut to 40 visible characters: 내, a space and 38 times 폰,
  // then the ellipsis.
  ask('p1', ` 내\n ${'폰'.repeat(50)}`)
  await window.focus()
  ask('p2', 'seen in the window')
  // The array must match in length too, so this also proves that p2 gave no notice.
  expect(platform.notices).toMatchObject([
    {
      title: '다른 기기 연결 요청',
      body: `'내 ${'폰'.repeat(38)}…'이(가) 이 PC에 연결하려고 해요. 창에서 허용할지 정해 주세요.`,
    },
  ])

  const close = vi.fn()
  Object.assign(platform.notices[0] ?? {}, { close })
  notices.onEvent({ type: 'remote.pairing.closed', id: 'p1' })
  expect(close).toHaveBeenCalledOnce()
})

test('a notice tells of each approval once, unless the person looks at its conversation or room', async () => {
  const { platform, window, wait } = await open(NO_POPUP)
  // Empties the recorded list, so each check sees only the notices since the one before.
  const titles = () => platform.notices.splice(0).map(({ title }) => title)
  // One character over the limit of 60 for a title. The repeated a1 below adds nothing, although
  // its title differs.
  wait('a1', 'project:1', '가'.repeat(61))
  wait('a1')
  expect(titles()).toEqual([`${'가'.repeat(60)}…`])

  await window.focus()
  // The entries 7 and 'a b' are no session keys, yet they must not spoil the valid one beside
  // them.
  window.tell('notices:viewing', { rooms: ['r1'], sessions: ['project:1', 7, 'a b'] })
  // An unreadable report leaves the previous one in force, so a2 and a3 still count as on screen.
  window.tell('notices:viewing', null)
  wait('a2', 'project:1', 'on screen')
  wait('a3', 'room:r1', 'on screen')
  wait('a4', 'zun:pc', 'elsewhere')
  window.happens('blur')
  // The id was remembered when the person saw it on screen, so it stays silent even with the
  // window in the back.
  wait('a2', 'project:1', 'seen before')
  wait('a5', 'project:1', 'in the back')
  // A report replaces the earlier one as a whole: room r1 is no longer viewed, so a7 gives a
  // notice. The entry 'zun' also covers the key zun:pc.
  window.tell('notices:viewing', { sessions: ['zun'] })
  await window.focus()
  wait('a6', 'zun:pc', 'on screen')
  wait('a7', 'room:r1', 'left')
  expect(titles()).toEqual(['elsewhere', 'in the back', 'left'])
})

test('a press leads to the conversation, and a decision takes the notice back', async () => {
  const { platform, notices, window, wait } = await open(NO_POPUP)
  wait('a1')
  await window.hide()
  platform.notices[0]?.click?.()
  await expect
    .poll(() => window.pushes)
    .toEqual([{ channel: 'notices:open', args: [{ kind: 'session', key: 'project:1', projectId: 'shop' }] }])
  expect(window).toMatchObject({ visible: true, focused: true })
  // Such information belongs to no approval; pressing it leads to the assistant's conversation.
  notices.notify('초기화 쿠폰을 썼어요', '')
  platform.notices[1]?.click?.()
  await expect.poll(() => window.pushes[1]).toMatchObject({ args: [{ kind: 'zun' }] })

  let closed = 0
  Object.assign(platform.notices[0] ?? {}, { close: () => closed++ })
  // An unknown id closes nothing, the first a1 closes the notice, and the second finds none left.
  for (const id of ['other', 'a1', 'a1']) {
    notices.onEvent({ type: 'approval.decided', approval: { id } as Approval })
  }
  expect(closed).toBe(1)
})

test('only fifty notices are held, and the settings say whether the latest was refused', async () => {
  const { platform, window, wait } = await open(NO_POPUP)
  for (let i = 0; i < 50; i++) wait(`a${i}`)
  const closed = platform.notices.map((notice) => vi.spyOn(notice, 'close'))
  // A refused notice sets the blocked flag and gives up its place, leaving 49 held.
  platform.notices[0]?.fail?.()
  expect(await window.ask('notices:settings')).toMatchObject({ blocked: true })
  wait('in the free place')
  wait('one too many')
  // The first new notice fills the place of a0, and the second pushes out the oldest one still
  // held, a1 at index 1. The refused a0 is not closed.
  expect(closed.flatMap((close, index) => (close.mock.calls.length ? [index] : []))).toEqual([1])
  platform.notices.at(-1)?.show?.()
  expect(await window.ask('notices:settings')).toMatchObject({ blocked: false })
})

test('only the main window sets the switches, which are kept in a file', async () => {
  // The text is cut off and does not parse, so each switch falls back to on.
  const { dataDir, platform, window, wait } = await open({ stored: '{"rooms": 0, "waits": fals' })
  const on = { rooms: true, waits: true, popup: true }
  // Only reading is open to other pages. A refused set answers with the unchanged switches, as do
  // an unknown kind and a value that is not a boolean; these answers lack the blocked field.
  expect(await platform.strangerAsks('notices:set', 'waits', false)).toEqual(on)
  expect(await window.ask('notices:set', 'blocked', false)).toEqual(on)
  expect(await window.ask('notices:set', 'waits', 0)).toEqual(on)
  expect(await platform.strangerAsks('notices:settings')).toEqual({ ...on, blocked: false })

  await window.ask('notices:set', 'waits', false)
  const off = { rooms: true, waits: false, popup: false }
  expect(await window.ask('notices:set', 'popup', false)).toEqual({ ...off, blocked: false })
  expect(JSON.parse(readFileSync(path.join(dataDir, 'notices.json'), 'utf8'))).toEqual(off)
  wait('a1')
  expect(platform.notices).toEqual([])
})

test('the pop-up takes the place of the notice, in the corner of the display under the pointer', async () => {
  const { platform, window, wait, popupWindow, call } = await open()
  const small = { x: 1920, y: 0, width: 800, height: 200 }
  platform.screens.push({ id: 2, bounds: small, workArea: small, scale: 1, primary: false })
  wait('a1')
  const popup = await popupWindow()
  expect(platform.notices).toEqual([])
  expect(popup).toMatchObject({ focused: false })
  // The right edge is 1504 + 400 = 1904, a margin of 16 before the second display at 1920. The
  // bottom edge is 764 + 260 = 1024.
  expect(popup.bounds()).toEqual({ x: 1504, y: 764, width: 400, height: 260 })
  expect(await popup.ask('approvalPopup:get')).toMatchObject([{ where: { project: '가게', title: '메뉴' } }])

  platform.pointer = { x: 2000, y: 10 }
  // The height 300.4 becomes 300 and 'tall' is ignored. The bottom edge stays at 1024, so the
  // window grows upwards to y 724; while visible, it does not follow the pointer to the other
  // display.
  for (const height of [300.4, 'tall']) popup.tell('approvalPopup:size', height)
  await expect.poll(() => popup.bounds()).toEqual({ x: 1504, y: 724, width: 400, height: 300 })

  // The pop-up's channels answer only the pop-up itself. The main window gets empty results, and
  // its approve must not reach the engine.
  const asked = ['get', 'decide', 'open', 'close'].map((verb) =>
    window.ask(`approvalPopup:${verb}`, 'a1', 'approve'),
  )
  expect(await Promise.all(asked)).toEqual([[], { ok: false }, false, null])
  popup.tell('approvalPopup:begin', 'a1', '초록')
  expect(window.pushes).toEqual([{ channel: 'approvalPopup:begun', args: ['a1', '초록'] }])
  // Right after the window has appeared, an answer is refused.
  await expect.poll(() => popup.ask('approvalPopup:decide', 'a1', 'approve')).toEqual({ ok: true })
  expect(call).toHaveBeenLastCalledWith('approval.decide', { id: 'a1', decision: 'approve' })
  await expect.poll(() => popup.visible).toBe(false)

  wait('a2')
  expect(await popupWindow()).toBe(popup)
  // Shown again, the same window moves to the display under the pointer. That one is 200 high, so
  // two margins of 16 leave 168 of the 300 asked for.
  expect(popup.bounds()).toEqual({ x: 2304, y: 16, width: 400, height: 168 })

  platform.screens.pop() // the person unplugs the display
  popup.tell('approvalPopup:size', 300)
  await expect.poll(() => popup.bounds()).toEqual({ x: 1504, y: 724, width: 400, height: 300 })
})

test('cards go when the person opens their conversation, closes the pop-up or switches it off', async () => {
  const { window, wait, popupWindow, notices } = await open()
  const ids = () => notices.popup.cards().map(({ approval }: PopupCard) => approval.id)
  for (const n of [1, 2, 3]) wait(`a${n}`, `project:${n}`)
  const popup = await popupWindow()
  expect(await popup.ask('approvalPopup:open', 'a1')).toBe(true)
  await expect.poll(() => window.pushes).toMatchObject([{ args: [{ key: 'project:1' }] }])
  // This counts as seen because opening a1 has brought the main window to the front. Together with
  // a1, which went when it was opened, only a3 is left.
  window.tell('notices:viewing', { sessions: ['project:2'] })
  expect(ids()).toEqual(['a3'])
  await popup.close()
  expect(ids()).toEqual([])

  notices.popup.setHidden(true) // a slide show begins
  wait('a4')
  // While hidden, the card is kept here but the pop-up is sent an empty list, so a4 can appear
  // once the slides end.
  expect([ids(), popup.pushes.at(-1)?.args]).toEqual([['a4'], [[]]])
  notices.popup.setHidden(false)
  await popupWindow()
  await window.ask('notices:set', 'popup', false)
  await expect.poll(() => popup).toMatchObject({ visible: false, destroyed: false })
})

test('the window is made ahead of need, but only while the person works in the main window', async () => {
  const { platform, window, notices } = await open()
  // Making the pop-up asks for a display, so this spy shows whether a window was begun at all,
  // even before it is in the list.
  const placed = vi.spyOn(platform, 'displayAtPointer')
  notices.onEvent({ type: 'turn.started', sessionKey: 'project:1' })
  await window.focus()
  notices.popup.setHidden(true) // the main window shows slides
  notices.onEvent({ type: 'turn.started', sessionKey: 'project:1' })
  expect(placed).not.toHaveBeenCalled()
  notices.popup.setHidden(false)
  notices.onEvent({ type: 'turn.started', sessionKey: 'project:1' })
  await expect.poll(() => platform.windows[1]).toMatchObject({ visible: false })
})

test('an application that was started in the background stays silent', async () => {
  // The background start makes the notices quiet for good, which holds back cards as well as
  // system notices.
  const { platform, notices, wait } = await open({ background: true })
  wait('a1')
  notices.notify('초기화 쿠폰을 썼어요', '')
  expect([platform.notices, notices.popup.cards()]).toEqual([[], []])
})

test('an agent that waits for consent gets a card in the pop-up, until the person turns to its conversation', async () => {
  const folder = tempFolder()
  const platform = new RecordingPlatform(folder)
  const shell = new Shell(platform, false)
  onTestFinished(() => shell.quit())
  let ask: Parameters<NonNullable<EngineWorld['startChild']>>[0]['canUseTool'] | undefined
  const world: Partial<EngineWorld> = {
    zunDir: path.join(folder, 'assistant'),
    userConfigDir: path.join(folder, 'login'),
    // Keeps the engine's consent callback, so the test can ask for a tool as the agent would.
    startChild: ({ canUseTool }) => {
      ask = canUseTool
      return new ScriptedAgent()
    },
  }
  const engine = await startUp({ shell, dataFolder: folder, world })
  // The conversation is reported as viewed, but the window has no focus yet, so the card still
  // appears. The focus at the end makes it count.
  platform.windows[0]?.tell('notices:viewing', { sessions: ['zun'] })
  await engine?.call('approval.setMode', { mode: 'ask' })
  await engine?.call('zun.send', { text: '안녕' })
  // Not awaited, since the answer comes only with a decision, which this test never gives.
  void ask?.('Bash', { command: 'rm -rf menu' })
  await expect.poll(() => platform.windows[1]?.visible).toBe(true)
  const [main, popup] = platform.windows
  expect(await popup?.ask('approvalPopup:get')).toMatchObject([{ where: { project: null, title: '타모' } }])
  // The pop-up may use its own channels but not call the engine directly.
  expect(await popup?.ask('engine:call', { method: 'project.list' })).toEqual({ error: 'unauthorized' })

  await main?.focus()
  await expect.poll(() => popup?.visible).toBe(false)
})
