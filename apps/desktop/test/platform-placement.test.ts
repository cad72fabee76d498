// Further windows on a virtual screen: their position, floating above others, sound, and pages that hang or crash.
import { execFileSync } from 'node:child_process'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { afterAll, beforeAll, describe, expect, onTestFinished, vi } from 'vitest'
import type { AppWindow, WindowOptions } from '../src/main/platform'
import { WINDOW_MODES } from './support/debugged-browser'
import { type RealPlatform, realPlatform } from './support/real-platform'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

/**
 * xwininfo is needed on top of the shared programs because placeOf reads positions with it.
 */
const test = testWith(...SCREEN_NEEDS, 'xwininfo')
/**
 * Retries until the check stops throwing, for at most 15 seconds, since the window manager and the
 * page take up a change some time after the call that asked for it.
 */
const until = (check: () => unknown) => vi.waitFor(check, 15_000)

// The tests of one mode share the screen, the browser and `main`, and depend on their order: the
// first test opens `main`, and the floating-window test needs it open and focused.
describe.each(WINDOW_MODES)('in %s mode', (mode) => {
  let screen: VirtualScreen
  let real: RealPlatform
  let main: AppWindow

  // Runs to the end before the test goes on, and throws when the program fails, which inside
  // `until` just means another try.
  const runTool = (program: string, ...args: string[]) =>
    execFileSync(program, args, {
      env: { ...process.env, DISPLAY: screen.display },
      encoding: 'utf8',
      stdio: 'pipe',
    }).trim()
  /** The window's line in the window manager's list: number, workspace, place and size. */
  const listed = (title: string) =>
    runTool('wmctrl', '-lG')
      .split('\n')
      .find((line) => line.endsWith(title))
      ?.split(/ +/)
  const idOf = (title: string) => {
    const id = listed(title)?.[0]
    if (!id) throw new Error(`no window "${title}"`) // Without an id the tools would wait for a click on a window.
    return id
  }
  /** Position and size without the window manager's frame. */
  const placeOf = (title: string) => {
    const info = runTool('xwininfo', '-id', idOf(title))
    // Picks the absolute x and y, the width and the height in the order xwininfo prints them,
    // giving for example "100 60 700 500". The relative corner is left out, as it is measured from
    // the frame.
    return [...info.matchAll(/(?:Absolute upper-left .|Width|Height): +(\S+)/g)].map(([, n]) => n).join(' ')
  }
  // Destroys the window when the test ends, also after a failure, so that no title is left over to
  // confuse a later lookup.
  const open = async (options: Partial<WindowOptions>) => {
    const opened = await real.open(options)
    onTestFinished(() => opened.window.destroy())
    return opened
  }

  beforeAll(async () => {
    screen = await VirtualScreen.open()
    const pages = { 'index.html': '<!doctype html><meta charset="utf-8"><title>pelmoria</title><p>page</p>' }
    real = await realPlatform(pages, { env: { DISPLAY: screen.display }, mode })
    await real.platform.start({ headless: false })
  })

  afterAll(async () => {
    // Both may be unset here if beforeAll failed halfway.
    await real?.remove()
    screen?.close()
  })

  test('the displays are known before there is a window, and with one', async () => {
    const whole = { x: 0, y: 0, width: 1440, height: 900 }
    const display = { id: expect.any(Number), bounds: whole, workArea: whole, scale: 1, primary: true }
    expect(await real.platform.displays()).toEqual([display])
    // Opened with real.open and not with the helper, because this window has to outlive the test.
    main = (await real.open({ title: 'main' })).window
    expect(await real.platform.displayAtPointer()).toEqual(display)
    expect(real.platform.mode).toBe(mode)
  })

  test('a window opens at its place, keeps its least size, fills the screen and remembers where it closed', async () => {
    const bounds = { x: 100, y: 60, width: 700, height: 500 }
    const { window, run } = await open({ title: 'panel', ...bounds, minWidth: 620, minHeight: 320 })
    await until(() => expect(placeOf('panel')).toBe('100 60 700 500'))

    // Asks for 520 by 200, below the least size of 620 by 320, so the position is taken over and
    // the size stops at the minimum.
    runTool('wmctrl', '-r', 'panel', '-e', '10,200,100,520,200')
    await until(() => expect(placeOf('panel')).toBe('200 100 620 320'))

    await window.setFullscreen(true)
    await until(() => expect(placeOf('panel')).toBe('0 0 1440 900'))
    await window.setFullscreen(false)
    await until(() => expect(placeOf('panel')).toBe('200 100 620 320'))

    // Hiding a full-screen window and showing it again must bring back the ordinary window, title
    // bar included. The steps after this one start from that state.
    const titleBarHeight = () => run('outerHeight - innerHeight')
    const height = await titleBarHeight()
    await window.setFullscreen(true)
    await window.hide()
    await window.show()
    await until(async () => expect(await titleBarHeight()).toBe(height))

    // Maximises through the window manager, as a person would, so the application has to notice
    // the state by itself and keep it over hide and show.
    const maximise = (how: 'add' | 'remove') =>
      runTool('wmctrl', '-r', 'panel', '-b', `${how},maximized_vert,maximized_horz`)
    maximise('add')
    await until(() => expect(placeOf('panel')).toContain(' 1440 '))
    await window.hide()
    await window.show()
    await until(() => expect(placeOf('panel')).toContain(' 1440 '))
    maximise('remove')
    await until(() => expect(placeOf('panel')).toBe('200 100 620 320'))

    await run('document.title = "renamed"')
    await until(() => expect(window.title).toBe('renamed'))
    // wmctrl finds windows by title, so the new title must have reached the window manager before
    // the next command uses it.
    await until(() => expect(listed('renamed')).toBeDefined())
    // A size of -1 leaves width and height as they are. Waiting for screenX afterwards makes sure
    // the browser knows the new place before the window closes, since bounds() is then asked of a
    // destroyed window.
    runTool('wmctrl', '-r', 'renamed', '-e', '10,300,150,-1,-1')
    await until(async () => expect(await run('screenX')).toBe(300))
    await window.close()
    await until(() => expect(window.destroyed).toBe(true))
    expect(window.bounds()).toEqual({ x: 300, y: 150, width: 620, height: 320 })

    await open({ title: 'audience', x: 0, y: 0, width: 1440, height: 900, fullscreen: true })
    await until(() => expect(runTool('xprop', '-id', idOf('audience'))).toContain('STATE_FULLSCREEN'))
  })

  // Retried, since on a busy machine a new window may have the focus for a moment before it is hidden.
  test('a floating window comes and goes above the others, and the focus stays where it is', {
    retry: 3,
  }, async () => {
    await until(() => expect(main.focused).toBe(true))
    const blurred = vi.fn()
    main.on('blur', blurred)
    const { window, run } = await open({
      title: 'pop-up',
      floating: true,
      x: 1024,
      y: 624,
      width: 400,
      height: 260,
    })
    expect(window.visible).toBe(false)
    await until(() => expect(listed('pop-up')).toBeUndefined())
    await until(() => expect(main.focused).toBe(true))
    // In the other mode a short loss of focus is tolerated, as long as `main` has it back by now.
    if (mode === 'isolated') expect(blurred).not.toHaveBeenCalled()
    const active = runTool('xdotool', 'getactivewindow')

    for (const height of [260, 120, 400]) {
      // Keeps the lower edge at 884 while the height changes: 260 gives y 624, 120 gives 764 and
      // 400 gives 484.
      await window.setBounds({ y: 884 - height, height })
      await window.showInactive()
      await until(() => expect(placeOf('pop-up')).toBe(`1024 ${884 - height} 400 ${height}`))
      const [id = '', workspace] = listed('pop-up') ?? []
      // wmctrl prints -1 for a window that is on all workspaces.
      expect(workspace).toBe('-1')
      // The two lookaheads accept the states in either order.
      expect(runTool('xprop', '-id', id, '_NET_WM_STATE')).toMatch(/(?=.*ABOVE)(?=.*SKIP_TASKBAR)/)
      await until(async () => expect(await run('innerHeight')).toBeGreaterThan(height - 12))
      expect(runTool('xdotool', 'getactivewindow')).toBe(active)
      await window.hide()
      await until(() => expect(listed('pop-up')).toBeUndefined())
    }
    expect(listed('main')).toBeDefined()
  })

  test('muting silences what plays and what starts later, and gives back only what it took', async () => {
    const { window, run } = await open({})
    // Replacing createGain exposes the gain node that the window puts before the destination as
    // `volume`; the script itself makes none. The second sound is muted by the page, not by the
    // window.
    await run(`
      globalThis.start = (muted) => { const a = Object.assign(new Audio(), { muted }); a.play().catch(() => {}); return a }
      globalThis.media = [start(false), start(true)]
      const sound = new AudioContext()
      sound.createGain = () => (globalThis.volume = new GainNode(sound))
      sound.createOscillator().connect(sound.destination); 0`)
    const state = () => run('[...media.map((one) => one.muted), volume.gain.value]')
    await until(async () => expect(await state()).toEqual([false, true, 1]))
    await window.setMuted(true)
    await run('media.push(start(false))')
    await until(async () => expect(await state()).toEqual([true, true, true, 0]))
    await window.setMuted(false)
    // The second sound stays muted because the page had muted it before, while the one started
    // during the silence becomes audible.
    await until(async () => expect(await state()).toEqual([false, true, false, 1]))
  })

  test('a page that stops answering, answers again and crashes is told of', async () => {
    const events: unknown[] = []
    // Listeners are added before the window opens, so that none of its events is missed.
    real.platform.onWindow((window) => {
      for (const event of ['unresponsive', 'responsive', 'crashed'] as const)
        window.on(event, () => events.push(event))
    })
    real.platform.onProcessGone(({ name }) => events.push(name))
    const { run, session } = await open({})
    const busy = run('for (;;);').catch(() => {}) // Runs until the test terminates it.
    await until(() => expect(events).toEqual(['unresponsive']))
    // Ends the endless loop from outside. The pending run then fails, which its catch absorbs, and
    // the page can answer again.
    await session.send('Runtime.terminateExecution')
    await busy
    await until(() => expect(events).toEqual(['unresponsive', 'responsive']))
    session.send('Page.crash').catch(() => {})
    // 'crashed' comes from the window and 'page' from the process listener, and their order is
    // left open.
    await until(() => expect(events).toEqual(expect.arrayContaining(['crashed', 'page'])))
  })
})
