/*
 * Checks window mirroring from a request of the page to the commands that reach a simulated
 * control program. `start` connects a recording platform and its main window to that program
 * through the real upstream and `startAppMirror`. A test then changes the program's windows or
 * answers, sends requests with `ask`, and compares the replies and the commands from `acts`. The
 * placing of windows and the reading of element trees are also tested directly, without a program.
 */
import { tmpdir } from 'node:os'
import { startAgentDesktop } from '@pelmoria/stand-ins/agent-desktop'
import { expect, onTestFinished, test, vi } from 'vitest'
import { RecordingPlatform, type RecordingWindow } from '../../../test/support/recording-platform'
import { AgentDesktopUpstream } from '../desktop-control/agent-desktop-upstream'
import { elementsOf } from './elements-of'
import { placeFor } from './geometry'
import { startAppMirror } from './start-app-mirror'

const rect = (x: number, y: number, width: number, height: number) => ({ x, y, width, height })
const SLOT = rect(700, 100, 500, 300)
/**
 * Positions are fractions of the window, so the defaults hit its centre.
 */
const click = (x = 0.5, y = 0.5, button = 'left') => ({ kind: 'click', x, y, button })
const wheel = (dy: number) => ({ kind: 'wheel', x: 0.25, y: 0.5, dy })

/**
 * The main window's page begins at 50, 30. The simulated control program lists window "w-1" at 100, 100 with 600 × 400,
 * and "w-2".
 */
const start = async (system: NodeJS.Platform = 'darwin', { withProgram = true } = {}) => {
  const program = await startAgentDesktop()
  const upstream = new AgentDesktopUpstream(program.bin)
  // The upstream closes before the program that it talks to.
  onTestFinished(async () => {
    await upstream.close()
    await program.close()
  })
  const platform = new RecordingPlatform(tmpdir())
  const options = { page: 'index.html', title: '', background: '', ...rect(50, 30, 1280, 800) }
  const main = (await platform.openWindow(options)) as RecordingWindow
  startAppMirror({ platform, upstream: withProgram ? upstream : undefined, win: () => main, system })
  const ask = (name: string, ...args: unknown[]) => main.ask(`appMirror:${name}`, ...args)
  // Listing is left out because the mirror lists the windows again before and during its
  // operations, which would hide the commands that matter. `headed` marks the calls that may move
  // the real pointer.
  const actions = () =>
    program.calls
      .filter(({ command }) => command !== 'list_windows')
      .map(({ command, args, headed }) =>
        [command, ...Object.values(args), ...(headed ? ['headed'] : [])].join(' '),
      )
  return { program, platform, main, ask, acts: actions }
}

const listedWindow = (id: string, more: object = {}) => ({
  id,
  pid: 5_000_009,
  app_name: id,
  title: '',
  bounds: rect(0, 0, 99, 99),
  ...more,
})

// The ids are in the order of the app names, where `A` comes before `b`. On Windows, `w-8` is
// missing because it is minimized.
test.each([
  ['darwin', ['w-8', 'w-9']],
  ['win32', ['w-9']],
  ['linux', []],
] as const)('on %s it lists only what can be mirrored', async (system, ids) => {
  const { program, ask } = await start(system)
  // From `w-3` on, each window has one reason to be left out: our process id, our app's name,
  // being hidden, having no bounds, and an id without `w-`.
  program.desktop.windows = [
    listedWindow('w-9', { app_name: 'b' }),
    listedWindow('w-8', { app_name: 'A', minimized: true }),
    listedWindow('w-3', { pid: process.pid }),
    listedWindow('w-4', { app_name: 'Pelmoria Helper' }),
    listedWindow('w-5', { visible: false }),
    listedWindow('w-6', { bounds: undefined }),
    listedWindow('7'),
  ]
  expect(await ask('windows')).toMatchObject(ids.map((id) => ({ id, source: `window:${id.at(-1)}:0` })))
  const supported = system !== 'linux'
  expect(await ask('status')).toEqual({ supported, screen: supported ? 'granted' : 'unknown', input: true })
})

test('without the control program there are no windows and no input', async () => {
  const { ask, platform } = await start('darwin', { withProgram: false })
  expect(await ask('status')).toEqual({ supported: true, screen: 'granted', input: false })
  expect(await ask('windows')).toEqual([])
  // The error is about input and not about a missing window, because the listing that looks for
  // `w-1` already needs the program.
  await expect(ask('elements', 'w-1')).rejects.toThrow('mirror_no_input')
  await expect(ask('dock', 'w-1', SLOT)).rejects.toThrow('mirror_no_input')
  await expect(ask('input', 'w-1', click())).rejects.toThrow('mirror_no_input')
  await ask('settings')
  expect(platform.opened).toEqual([expect.stringMatching(/^x-apple.*Privacy_ScreenCapture$/)])
})

test('strangers and bad arguments never reach the program', async () => {
  const { ask, platform, program } = await start()
  await expect(platform.strangerAsks('appMirror:input', 'w-1', click())).rejects.toThrow('forbidden')
  const inputs = [click(1.5), click(0, Number.NaN), click(0, 0, 'middle'), wheel(0), wheel(2.5), wheel(-21)]
  for (const input of inputs) await expect(ask('input', 'w-1', input)).rejects.toThrow('bad_request')
  await expect(ask('dock', 'w-1', { ...SLOT, width: 39 })).rejects.toThrow('bad_request')
  await expect(ask('elements', '7')).rejects.toThrow('bad_request')
  // Not even a listing was sent, so arguments are checked before the first call to the program.
  expect(program.calls).toEqual([])
})

// The window spans 100 to 700 and 100 to 500. A click at its far edge, x = 1, is kept on the last
// pixel, 699. A slot of width 39, which `dock` refuses, is ignored with an input: the window is
// not moved, but the wheel still turns.
test.each([
  [click(), undefined, ['mouse_click 400,300 left headed']],
  [click(1, 0.9999, 'right'), undefined, ['mouse_click 699,499 right headed']],
  [wheel(-3), { ...SLOT, width: 39 }, ['mouse_wheel 250 300 -3 headed']],
])('input %j reaches the window once it is in front', async (input, slot, expected) => {
  const { ask, acts } = await start()
  await ask('input', 'w-1', input, slot)
  expect(acts()).toEqual(['focus_window w-1', ...expected])
})

test('a window that refuses the size is docked by its right edge, and clicked where it then is', async () => {
  const { ask, acts, program, main } = await start()
  // With this zoom the slot begins at 50 + 700 × 1.1 = 820 and 30 + 100 × 1.1 = 140, and measures
  // 550 × 330.
  main.contentOrigin = async () => ({ x: 50, y: 30, zoom: 1.1 })
  // The program answers but leaves the window at 600 × 400. The right edge of the slot is at 1370,
  // so the window moves to 1370 − 600 = 770, and its centre is then at 1070, 340.
  program.answers.resize_window = () => ({})
  await ask('input', 'w-1', click(), SLOT)
  expect(acts()).toEqual([
    'move_window w-1 820 140',
    'resize_window w-1 550 330',
    'move_window w-1 770 140',
    'focus_window w-1',
    'mouse_click 1070,340 left headed',
  ])
})

test('on Windows it docks in real pixels', async () => {
  const { ask, acts, platform } = await start('win32')
  for (const screen of platform.screens) screen.scale = 2
  // Doubled, the slot begins at (50 + 700) × 2 = 1500 and (30 + 800) × 2 = 1660. With a height of
  // 600 it would reach below the work area, so the window is moved up to 1480.
  await ask('dock', 'w-1', { ...SLOT, y: 800 })
  expect(acts()).toEqual(['move_window w-1 1500 1480', 'resize_window w-1 1000 600'])
})

// The work area ends at 1410 and 820. One pixel of extra width leaves the window at the slot's
// left edge, while two align it to the right edge: 1200 − 502 = 698. A window too tall for the
// area begins at its top, 20. The last one stops at the left border, 10, and moves up to 820 − 750
// = 70.
test.each([
  [501, 300, { x: 700, y: 100 }],
  [502, 900, { x: 698, y: 20 }],
  [1500, 750, { x: 10, y: 70 }],
])('a window of %i × %i stays in the work area', (width, height, spot) => {
  expect(placeFor(SLOT, { width, height }, rect(10, 20, 1400, 800))).toEqual(spot)
})

test('nothing is clicked while a window of ours has the focus', async () => {
  const { ask, acts, program } = await start()
  program.desktop.windows.push(listedWindow('w-3', { pid: process.pid, is_focused: true }))
  // The program accepts the call but does not change the focus, so `w-3` stays in front until the
  // mirror gives up.
  program.answers.focus_window = () => ({})
  await expect(ask('input', 'w-1', click())).rejects.toThrow('mirror_not_front')
  // Our own window is already refused when it is looked up, so no second focus command follows.
  await expect(ask('input', 'w-3', click())).rejects.toThrow('mirror_no_window')
  expect(acts()).toEqual(['focus_window w-1'])
})

test('operations wait for each other, and a failure is told to its caller alone', async () => {
  const { ask, acts, program } = await start()
  let refuse: (() => void) | undefined
  program.answers.mouse_click = () =>
    new Promise((_, reject) => {
      refuse = () => reject(new Error('no'))
    })
  program.desktop.windows.push(listedWindow('w-3', { accessible: false }))
  const all = Promise.allSettled([
    ask('input', 'w-1', click()),
    ask('elements', 'w-3'),
    ask('dock', 'w-1', SLOT),
  ])
  // `refuse` is set only once the click has reached the program, which then holds the queue.
  await vi.waitUntil(() => refuse, 20_000)
  // Listing does not go through the queue, so it answers while the click still hangs. The two
  // commands so far are the focus and the click, which shows that the other operations have not
  // begun.
  expect(await ask('windows')).toHaveLength(3)
  expect(acts()).toHaveLength(2)
  refuse?.()
  expect(await all).toMatchObject([
    { reason: { message: 'mirror_input_failed' } },
    { reason: { message: 'mirror_no_elements' } },
    { status: 'fulfilled' },
  ])
})

test('the elements of a tree', () => {
  const bounds = rect(1, 2, 3, 4)
  const node = (role: string, more: object = {}, ...children: unknown[]) => ({
    role,
    bounds,
    children,
    ...more,
  })
  // An offscreen group is not listed, but its children are. The wrapper without a role adds no
  // step to the path, a blank name is replaced by the value, and the line is dropped because its
  // height is 0.
  const tree = node(
    'window',
    { name: ' 창 ' },
    node('group', { states: ['offscreen'] }, { children: [node('button', { name: '가'.repeat(31) })] }),
    null,
    node('text', { name: ' ', value: ' 값 ' }),
    node('line', { bounds: rect(0, 0, 9, 0) }),
  )
  expect(elementsOf(tree)).toEqual([
    {
      role: 'button',
      name: '가'.repeat(31),
      bounds,
      path: `window "창" > group > button "${'가'.repeat(30)}…"`,
    },
    { role: 'text', name: '값', bounds, path: 'window "창" > text' },
  ])
  // The reduction builds from the inside out, so `a` is the outermost node. The path keeps the six
  // innermost steps and drops `a`.
  const deep = [...'gfedcba'].reduce<unknown>((inner, role) => node(role, {}, inner), null)
  expect(elementsOf(deep).at(-1)?.path).toBe('b > c > d > e > f > g')
  expect(elementsOf(node('list', {}, ...Array(6000).fill(node('row'))))).toHaveLength(5000)
})
