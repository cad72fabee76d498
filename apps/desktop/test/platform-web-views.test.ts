// Web views and their page handles in the real browser, embedded and in windows of their own.
import { spawn } from 'node:child_process'
import { readdir, readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { MEET_ORIGIN } from '@pelmoria/contract'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { afterAll, afterEach, beforeAll, describe, expect, vi } from 'vitest'
import { listenToMeeting } from '../src/main/browser/meeting-sound'
import type { Download, PageEvent, PageHandle, WebView, WebViewOptions, WebViews } from '../src/main/platform'
import { WINDOW_MODES } from './support/debugged-browser'
import { type RealPlatform, realPlatform } from './support/real-platform'
import { attachment, NEVER, startTestSite, type TestSite } from './support/test-site'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, '/bin/sh')
/**
 * Reads again until the value matches, and passes at the first match.
 */
const poll = <T>(read: () => T) => expect.poll(read)

const HOST_PAGE = `<!doctype html><form><input id="chat"></form>`
/**
 * Written into /style.css on each request, so a test can tell a fresh copy from a cached one by
 * raising it.
 */
let width = 1
/**
 * OTHER_SITE in a page ends up as the second origin of the test site, which the frames test relies
 * on. Entries that are functions write the response themselves.
 */
const PAGES = {
  '/one': '<title>하나</title><a id="next" href="/two">next</a>',
  '/two': '<title>둘</title>',
  '/form': '<form action="/sent"><input id="q" name="q" value="x" autofocus></form>',
  '/frames': '<iframe src="/nested"></iframe><iframe sandbox="allow-scripts" srcdoc="boxed"></iframe>',
  '/nested': 'same<iframe src="OTHER_SITE/two"></iframe>',
  '/tall':
    '<body style="margin:0;height:3000px"><div style="height:1000px"></div><div style="height:100px;background:red">',
  '/app-frames': `<script>refused = []; addEventListener('securitypolicyviolation', (event) => refused.push(event.effectiveDirective))</script>
    <iframe src="mailto:kim@example.com"></iframe><object data="kakaotalk://open"></object>
    <iframe src="data:text/html,own"></iframe>`,
  '/styled': '<link rel="stylesheet" href="/style.css">',
  // The old date lets a browser cache this file for a while.
  '/style.css': (response) =>
    response
      .writeHead(200, { 'content-type': 'text/css', 'last-modified': 'Tue, 01 Dec 2020 00:00:00 GMT' })
      .end(`:root { --width: ${width} }`),
  '/never': NEVER,
  '/file': attachment('보고서.txt', 'content'),
  '/shop': `<form id="order" method="post" action="OTHER_SITE/pay" target="pay"><input name="won" value="128000"></form>
    <script>heard = []; onmessage = ({ data }) => heard.push(data)</script>`,
  '/sign-in':
    '<script>location.href = "kakaotalk://open"; opener.heard.push(document.referrer); close()</script>',
  '/pay': '<script>opener.postMessage(`paid by ${name}`, "*"); close()</script>',
  '/method': (response) => response.end(response.req.method),
  '/to-mail': (response) => response.writeHead(302, { location: 'mailto:kim@example.com' }).end(),
} satisfies Parameters<typeof startTestSite>[0]

// In plain mode a view has a window of its own; in isolated mode it is embedded in the host
// window. Several tests branch on this, because focus, keys and pop-ups take different ways.
describe.each(WINDOW_MODES)('%s windows', (mode) => {
  let screen: VirtualScreen
  let site: TestSite
  let real: RealPlatform
  let host: Awaited<ReturnType<RealPlatform['open']>>
  let views: WebViews
  let made: WebView[] = []
  // Filled by onDownload and emptied by the download test with shift, so a download left in it
  // would be taken for the next one.
  const downloads: Download[] = []
  // Refuses by default. The Meet test changes the answer and has to set it back, as the mock is
  // shared by the whole mode.
  const permit = vi.fn<WebViewOptions['permit']>(async () => false)

  // Started by the first test that runs. If programs are missing, all tests are skipped and nothing starts.
  let started: Promise<void> | undefined
  // The order matters: the browser needs the display of the screen, and the views need the host
  // window they belong to.
  const start = async () => {
    screen = await VirtualScreen.open()
    real = await realPlatform(
      { 'index.html': HOST_PAGE },
      { mode, env: { DISPLAY: screen.display, LANG: 'C.UTF-8' } },
    )
    await real.platform.start({ headless: false })
    host = await real.open({})
    const onDownload = (download: Download) => void downloads.push(download)
    views = real.platform.webViews(() => host.window, { partition: 'persist:test', permit, onDownload })
  }
  beforeAll(async () => {
    site = await startTestSite(PAGES)
  })
  // Also closes pop-ups, which the pop-up test adds to the list. Emptying it makes made[0] the
  // first view of the next test.
  afterEach(() => {
    for (const view of made) view.close()
    made = []
  })
  afterAll(async () => {
    // The browser and the screen exist only if a test has called start, whereas the site is
    // started in any case.
    await real?.remove()
    screen?.close()
    site.close()
  })

  const open = async (page: string, { shown = true } = {}) => {
    // Keeps the promise and not its result, so one start serves the whole mode, and if it fails
    // each later call fails with the same error.
    started ??= start()
    await started
    const view = views.create()
    made.push(view)
    // Without this the view exists but has no place in the window, which is what `shown: false`
    // tests. The click test counts on these numbers for its pointer position.
    if (shown) view.place({ x: 300, y: 40, width: 500, height: 400 })
    await view.page.load(site.origin + page)
    return view.page
  }
  // Returns a list that goes on growing, meant to be polled. Only the main origin is cut off: a
  // page there reads "started /two", while one on the other site keeps its full address.
  const record = (page: PageHandle, ...events: PageEvent[]) => {
    const heard: string[] = []
    for (const event of events)
      page.on(event, (url) => heard.push(`${event} ${url.replace(site.origin, '')}`))
    return heard
  }
  // Puts the link in place of the whole body and clicks it as if a person had, since browsers
  // treat navigation and new windows without a gesture differently. JSON.stringify turns the
  // markup into a script literal.
  const clickLink = (page: PageHandle, link: string) =>
    page.run(`document.body.innerHTML = ${JSON.stringify(link)}; document.querySelector('a').click()`, {
      gesture: true,
    })
  // A scripted key event does not set off the browser's own shortcuts, so a reaction to it must
  // come from a listener in the page.
  const altKey = (page: PageHandle, key: string) =>
    page.run(
      `void document.dispatchEvent(new KeyboardEvent('keydown', { key: '${key}', altKey: true, bubbles: true }))`,
    )

  test('a page loads, tells its state, and goes back and forward', async () => {
    const page = await open('/one')
    const state = () => [
      page.url().replace(site.origin, ''),
      page.title(),
      page.canGoBack(),
      page.canGoForward(),
    ]
    expect([...state(), page.loading(), made[0]?.ownWindow]).toEqual([
      '/one',
      '하나',
      false,
      false,
      false,
      mode === 'plain',
    ])
    // The page finds no global named test, no sign of automation, and itself as the top window,
    // even where it is embedded.
    expect(await page.run('[typeof test, navigator.webdriver, top === window]')).toEqual([
      'undefined',
      false,
      true,
    ])

    // Recording starts after the first load, so the list holds the second one only.
    // 'within-document' is listened for to show that an ordinary load does not raise it.
    const heard = record(page, 'started', 'committed', 'within-document', 'dom-ready', 'loaded')
    await page.run('next.click()', { gesture: true })
    await poll(() => heard).toEqual(['started /two', 'committed /two', 'dom-ready /two', 'loaded /two'])
    await poll(state).toEqual(['/two', '둘', true, false])
    page.back()
    await poll(state).toEqual(['/one', '하나', false, true])
    if (mode === 'isolated') await altKey(page, 'ArrowRight')
    else page.forward()
    await poll(state).toEqual(['/two', '둘', true, false])
    // Changing the hash keeps the document, so the address and title change without a load. The
    // mark goes with the document and therefore tells a real reload from none.
    await page.run(`location.hash = 'a'; document.title = '셋'; globalThis.mark = 1`)
    await poll(state).toEqual(['/two#a', '셋', true, false])

    // The same mark in the host must survive, which shows that reload() reaches the page and not
    // the window around it.
    await host.run('globalThis.mark = 1')
    page.reload()
    await poll(page.title).toBe('둘')
    expect([await page.run('typeof mark'), await host.run('mark')]).toEqual(['undefined', 1])

    // A load that fails still resolves: the handle then gives the address that was tried and is no
    // longer loading.
    await page.load('http://127.0.0.1:1/')
    expect([page.url(), page.loading()]).toEqual(['http://127.0.0.1:1/', false])
  })

  test('a page of this PC shows a changed file when it is loaded again', async () => {
    const page = await open('/styled')
    const shown = () => page.run(`getComputedStyle(document.documentElement).getPropertyValue('--width')`)
    expect(await shown()).toBe(String(width))
    // With width at 1, the reload must show 2 and the load below 3. Comparing with the variable
    // and not with fixed numbers lets the next mode go on counting.
    width++
    page.reload()
    // reload() gives nothing to wait for, hence the poll, whereas the awaited load further down
    // can be checked at once.
    await poll(shown).toBe(String(width))
    width++
    await page.load(`${site.origin}/styled`)
    expect(await shown()).toBe(String(width))
  })

  test('a separate world keeps its globals for one document, and a waiting script ends with it', async () => {
    const page = await open('/one')
    await page.run('globalThis.secret = 7', { world: 'vault' })
    expect([await page.run('secret', { world: 'vault' }), await page.run('typeof secret')]).toEqual([
      7,
      'undefined',
    ])
    await expect(page.run('nothing.here')).rejects.toThrow('ReferenceError: nothing is not defined')
    // Leaves once for the same site and once for another one, where the browser may change the
    // process of the page as well.
    for (const next of [`${site.origin}/two`, `${site.otherOrigin}/two`]) {
      // The promise is never settled by the script, so the call can end only because its document
      // goes. If it did not, the await below would hang.
      const waiting = page
        .run('new Promise((end) => (globalThis.secret = end))', { world: 'vault' })
        .catch(() => 'ended')
      // Makes sure the script is running before the page leaves. In the first round `secret` still
      // holds 7, so its type turns from number to function.
      await poll(() => page.run('typeof secret', { world: 'vault' })).toBe('function')
      await page.load(next)
      expect([await waiting, await page.run('typeof secret', { world: 'vault' })]).toEqual([
        'ended',
        'undefined',
      ])
    }
  })

  test('frames of any site are listed in order, until their document goes', async () => {
    const page = await open('/frames')
    // The list leaves out the page itself and goes into a frame before its next sibling: /nested,
    // then the /two inside it, then the sandboxed frame, whose origin is the text 'null'.
    const origins = async () => (await page.frames()).map(({ origin }) => origin)
    // The browser may report frames with a process of their own only after the page has loaded.
    await poll(origins).toEqual([site.origin, site.otherOrigin, 'null'])
    const frames = await page.frames()
    expect(await frames[1]?.run('document.title')).toBe('둘')
    const heard = record(page, 'new-window')
    // The address is resolved against the frame's own site, and the event arrives at the handle of
    // the page that contains the frame.
    await frames[1]?.run(`void open('/one')`)
    await poll(() => heard).toEqual([`new-window ${site.otherOrigin}/one`])
    // Removing the outer frame takes the one nested in it along, so two handles are detached and
    // the sandboxed frame stays.
    await page.run(`document.querySelector('iframe').remove()`)
    await poll(() => frames.map(({ detached }) => detached)).toEqual([true, true, false])
    await page.load(`${site.origin}/one`)
    expect([await page.frames(), frames[2]?.detached]).toEqual([[], true])
  })

  test('a hidden page is pictured, whole or in part', async () => {
    const page = await open('/tall', { shown: false })
    // A PNG keeps its width and height as big-endian numbers at bytes 16 and 20. A capture may be
    // null at first, which the polls pass over.
    const size = (png: Buffer | null) => png && [png.readUInt32BE(16), png.readUInt32BE(20)]
    await poll(async () => size(await page.capture())).toEqual(await page.run('[innerWidth, innerHeight]'))
    // The red box covers 1000 to 1100 of the page. Scrolled by 950, a clip that starts at 50 in
    // the visible part begins exactly at 1000.
    await page.run('scrollTo(0, 950)')
    const clip = { x: 0, y: 50, width: 200, height: 100 }
    // longestSide scales 200 by 100 down to 100 by 50, keeping the proportions.
    await poll(async () => size(await page.capture({ clip, longestSide: 100 }))).toEqual([100, 50])
    const part = await vi.waitUntil(() => page.capture({ clip }), 20_000)
    // The page decodes the picture and reads rows 1 and 98, which are 1001 and 1098 of the page. A
    // clip two pixels too high or too low would miss the red in one of them.
    const colour = `createImageBitmap(new Blob([Uint8Array.fromBase64('${part.toString('base64')}')]))
      .then((picture) => { const drawing = new OffscreenCanvas(200, 100).getContext('2d'); drawing.drawImage(picture, 0, 0)
        return [1, 98].map((y) => drawing.getImageData(5, y, 1, 1).data.join()) })`
    expect(await page.run(colour)).toEqual(['255,0,0,255', '255,0,0,255'])
  })

  test('neither a key for a page nor its wish for the focus disturbs the message box', async () => {
    await open('/one')
    await host.window.focus()
    // Real key presses a, b and c go to the message box in between the keys for the page. One that
    // went astray would change 'abc', and a stray Enter would set `sent`.
    await host.run(
      `chat.value = ''; chat.focus(); chat.form.onsubmit = () => { globalThis.sent = true; return false }`,
    )
    await poll(() => host.window.focused).toBe(true)
    screen.type('a')
    const view = views.create()
    made.push(view)
    // The view is never placed, so it takes keys while it is drawn but not shown.
    view.keepDrawn(true)
    const { page } = view
    await page.load(`${site.origin}/form`)
    await page.run('q.blur(); q.focus()')
    await poll(() => host.window.focused).toBe(true)
    screen.type('b')
    // The field holds "x": End puts the caret behind it, Backspace empties the field and Enter
    // submits the form, which gives /sent?q=.
    await page.key('End')
    await page.key('Backspace')
    await page.key('Enter')
    await poll(page.url).toBe(`${site.origin}/sent?q=`)
    await page.key('Tab')
    await expect(page.key('Ctrl+A')).rejects.toThrow('unknown key')
    await poll(() => screen.hasFocus('pelmoria')).toBe(true)
    screen.type('c')
    // `sent` was never set, and undefined arrives here as null.
    await poll(() => host.run('[chat.value, globalThis.sent]')).toEqual(['abc', null])
  })

  if (mode === 'isolated')
    test('a click gives a page the keys, also when the frame that had them has gone', async () => {
      const page = await open('/form')
      await host.window.focus()
      await poll(() => host.window.focused).toBe(true)
      // Leaves the host with its focus last in a frame that no longer exists, the state from which
      // the click has to recover.
      await host.run(`document.body.appendChild(document.createElement('iframe')).contentWindow.focus()`)
      await host.run(`document.querySelector('iframe').remove()`)

      // Spreads the field over the whole view, so that a click anywhere in it lands in the field.
      await page.run(`q.value = ''; q.style = 'position: fixed; inset: 0; width: 100%; height: 100%'; 0`)
      // The view spans 300 to 800 across and 40 to 440 down within the host, so this point is well
      // inside it, with room for a title bar.
      const [x, y] = (await host.run('[screenX + 550, screenY + 280]')) as [number, number]
      // The browser sends pointer events to a view only once the view is drawn.
      let moves = 0
      await poll(() => {
        // Moves to and fro by one pixel, because a pointer that stays in place produces no new
        // event.
        screen.movePointer(x + (moves++ % 2), y)
        return page.run(`q.matches(':hover')`)
      }).toBe(true)
      // The page reports at most once a minute that it is used, so move its clock.
      await host.run('{ const now = Date.now; Date.now = () => now() + 60_000 }')
      const clickedAt = Date.now()
      screen.clickHere()
      await poll(() => page.run('document.hasFocus()')).toBe(true)
      screen.type('mine')
      await poll(() => page.run('q.value')).toBe('mine')
      await poll(() => host.window.usedAt).toBeGreaterThanOrEqual(clickedAt)

      // An agent's keys for this page or another one wait while the person types.
      const other = await open('/form', { shown: false })
      // The first letter is typed before the loop starts, so the person counts as typing when the
      // first agent key is sent.
      screen.type('a')
      const letters = 'bcdefghijklmnopqrstuvwxyz'
      // Started without waiting, so that keys for the pages can be sent while the 25 letters
      // arrive over about two and a half seconds.
      const typist = spawn('xdotool', ['type', '--delay', '100', letters], {
        env: { ...process.env, DISPLAY: screen.display },
      })
      while (typist.exitCode === null) {
        await Promise.allSettled([page.key('Home'), other.key('End')]) // Rejected if the person types for too long.
      }
      // A Home that slipped in between would put the following letters in front, and a key that
      // moved the focus to the other page would lose some.
      await poll(() => page.run('q.value')).toBe(`minea${letters}`)
    })

  test('a question waits for its answer', async () => {
    const page = await open('/one')
    // The script stands still at each question, so the three answers must be given in turn before
    // the call resolves with all of them.
    const answer = page.run(`[confirm('주문할까요?'), prompt('이름', '김'), confirm('또?')]`)
    await poll(page.question).toMatchObject({ kind: 'confirm', site: site.origin, message: '주문할까요?' })
    page.answer(true)
    await poll(page.question).toMatchObject({ kind: 'prompt', suggested: '김' })
    page.answer(true, '이')
    await poll(page.question).toMatchObject({ message: '또?' })
    page.answer(false)
    expect(await answer).toEqual([true, '이', false])

    // A question to the person blocks neither a key press nor a navigation.
    await page.run(`onkeydown = () => alert('key')`)
    await page.key('a')
    expect(page.question()?.message).toBe('key')
    // Loading another page drops the open question, so nothing is left to answer afterwards.
    await page.load(`${site.origin}/two`)
    expect([page.title(), page.question()]).toEqual(['둘', null])
  })

  test('a page with unsaved words is left only when the person agrees', async () => {
    const page = await open('/one')
    // Gives the page a step back to /one, which two of the ways below use.
    await page.load(`${site.origin}/two`)
    // Browsers ask before leaving only if the person has done something on the page, hence the
    // gesture.
    await page.run('onbeforeunload = () => "unsaved"; 0', { gesture: true })
    // A load is not awaited here because it stays pending while the question is open. The script's
    // own navigation is put off by a timer so that run can return first.
    const ways = [
      () => (mode === 'isolated' ? altKey(page, 'ArrowLeft') : page.back()),
      () => page.back(),
      () => page.reload(),
      () => void page.load(`${site.origin}/one`),
      () => void page.run(`void setTimeout(() => (location.href = '/one'))`),
    ]
    // Nobody leaves a page within milliseconds of its start. An ordinary window would then ignore the second step back.
    await pause(250)
    for (const [index, leave] of ways.entries()) {
      leave()
      await poll(page.question).toMatchObject({ kind: 'beforeunload' })
      expect(page.title()).toBe('둘')
      // Refuses the first four ways, so the page with its handler is still there for the next, and
      // agrees to the fifth, which leads to /one.
      page.answer(index === ways.length - 1)
      await poll(page.question).toBe(null)
    }
    await poll(page.title).toBe('하나')

    if (mode === 'isolated') {
      await page.run('onbeforeunload = () => "unsaved"; 0', { gesture: true })
      // Left pending on purpose, since mayClose resolves only once the question has been answered.
      const mayClose = page.mayClose()
      await poll(page.question).toMatchObject({ kind: 'beforeunload' })
      page.answer(false)
      expect(await mayClose).toBe(false)
      // Without this the next load would stop at the same question.
      await page.run('onbeforeunload = null')
    }

    // The timer lets run return before the page falls into its endless loop. The load must then
    // replace a page that no longer answers.
    await page.run('void setTimeout(() => { for (;;); })')
    await page.load(`${site.origin}/two`)
    expect(page.title()).toBe('둘')

    // A page that never loads does not keep its tab from closing.
    const started = record(page, 'started')
    void page.load(`${site.origin}/never`)
    await poll(() => started).toEqual(['started /never'])
    // pause resolves with undefined, so the result is true only if mayClose answers within a
    // second.
    expect(await Promise.race([page.mayClose(), pause(1000)])).toBe(true)
  })

  test('a page can be printed', async () => {
    const page = await open('/one')
    if (mode === 'isolated') {
      await host.window.focus()
      await host.run('document.activeElement.blur()')
      // Ctrl+P is a real key press and goes to whatever has the focus, so the view must have it,
      // and the message box must not.
      made[0]?.focus()
      await poll(() => page.run('document.hasFocus()')).toBe(true)
      screen.press('ctrl+p')
    } else page.run('print()', { gesture: true }).catch(() => {}) // Resolves only when the dialog closes.
    // The print preview shows its document as a separate PDF target, so the list of targets tells
    // whether the dialog is open.
    const previewIsOpen = async () =>
      (await real.host().browser.send('Target.getTargets')).targetInfos.some(({ url }) =>
        /^chrome-untrusted:.*\.pdf$/.test(url),
      )
    await poll(previewIsOpen).toBe(true)
    await page.load(`${site.origin}/two`)
    // Leaving the page must also close its print dialog.
    await poll(previewIsOpen).toBe(false)
  })

  test('a page opens no window and no other program, and may close itself', async () => {
    const page = await open('/one')
    const heard = record(page, 'new-window', 'committed', 'gone')
    // Each address is tried by a link and by a script. The last one is an ordinary page that
    // redirects to a mail address, so the refusal must also hold after a redirect.
    for (const address of ['mailto:kim@example.com', 'kakaotalk://open', '/to-mail']) {
      await clickLink(page, `<a href="${address}">link</a>`)
      await page.run(`location.href = '${address}'`, { gesture: true })
    }
    // Without waiting for the request and the end of loading, the checks below could pass before
    // the redirect was handled.
    await poll(() => site.asked).toContain('/to-mail')
    await poll(page.loading).toBe(false)
    await clickLink(page, '<a href="/two" target="_blank">link</a>')
    await page.run(`void open('/one')`, { gesture: true })
    // No 'committed' in the list means that none of the attempts has moved the page.
    await poll(() => heard).toEqual(['new-window /two', 'new-window /one'])
    // The timer lets run answer before the page goes.
    await page.run('setTimeout(close)')
    await poll(() => page.destroyed).toBe(true)
    await expect(page.run('1')).rejects.toThrow('closed')
  })

  test('a pop-up that is taken answers the page that opened it, and closes itself', async () => {
    const page = await open('/shop')
    const popups: PageHandle[] = []
    page.on('new-window', () => {
      // Yields nothing for a window that cannot be taken, such as one opened with noopener, and
      // the test then ignores the event.
      const popup = page.takePopup()
      if (!popup) return
      made.push(popup)
      popup.keepDrawn(true) // The application also keeps pop-ups drawn for a tab that an agent uses.
      popups.push(popup.page)
    })
    const size = "'width=480,height=640'"
    // This request comes just before the sign-in window and must not be mixed up with it. The
    // check for exactly two pop-ups further down would show it.
    const openWithoutOpener = mode === 'isolated' ? `open('/two', '_blank', 'noopener')` : ''
    await page.run(`${openWithoutOpener}; void open('/sign-in', 'sign-in', ${size})`, { gesture: true })
    // The sign-in page first tries to start another program, then reports its referrer through
    // `opener` and closes. It can do so only if that attempt has not replaced it.
    await poll(() => page.run('heard')).toEqual([`${site.origin}/shop`])
    // Opens an empty window by name and submits the form into it. The page there is on the other
    // site, so it can reach its opener by message only, and it sends its window name back.
    await page.run(`open('', 'pay', ${size}); order.submit()`, { gesture: true })
    await poll(() => page.run('heard[1]')).toBe('paid by pay')
    await poll(() => popups.map(({ destroyed }) => destroyed)).toEqual([true, true])

    // A form that an embedded page submits into a new window keeps its data.
    if (mode === 'isolated') {
      await page.run(`order.action = '/method'; order.target = '_blank'; order.submit()`, { gesture: true })
      const answer = await vi.waitUntil(() => popups[2], 20_000)
      // The server answers with the method it received. GET would mean that the address was opened
      // again without the form.
      await poll(() => answer.run('document.body.innerText')).toBe('POST')
    }

    // A document that its opener has written is guarded like any other page.
    const earlier = popups.length
    await host.window.focus()
    await poll(() => host.window.focused).toBe(true)
    await page.run(
      `written = open('', 'receipt', ${size}); written.document.write('<title>영수증</title><a href="/two">보기</a>'); 0`,
      { gesture: true },
    )
    const receipt = await vi.waitUntil(() => popups[earlier], 20_000)
    await poll(receipt.title).toBe('영수증')
    // A blank page written by its opener has no address of its own and belongs to the opener's
    // site.
    await poll(() => [receipt.url(), receipt.site()]).toEqual(['about:blank', site.origin])
    await poll(() => screen.hasFocus('pelmoria')).toBe(true)
    // document.open() removes the listeners of the document, so the checks after it show that the
    // guard is there again.
    await page.run(`written.document.open(); written.document.write('<a href="/two">보기</a>')`)
    const closeKey = `new KeyboardEvent('keydown', { keyCode: 87, ctrlKey: true, cancelable: true })`
    // dispatchEvent returns false when a listener has prevented the default, so Ctrl+W is being
    // held back in this page too.
    expect(await receipt.run(`document.dispatchEvent(${closeKey})`)).toBe(false)
    await receipt.run(`location.href = 'kakaotalk://open'; document.links[0].click()`, { gesture: true })
    await poll(receipt.url).toBe(`${site.origin}/two`)
    receipt.run('close()').catch(() => {})
    // The opener must see the window as closed, not just the application.
    await poll(() => page.run('written.closed')).toBe(true)

    // The page behind a link is requested only once, by the tab that is made for it. In editable text a link opens
    // nothing.
    const heard = record(page, 'new-window')
    await page.run(`document.body.innerHTML = '<p contenteditable><a href="/one" target="_blank">link</a>'`)
    await page.run('document.body.offsetWidth && document.links[0].click()', { gesture: true })
    await clickLink(page, '<a href="/two?once" target="_blank">link</a>')
    await poll(() => heard).toEqual(['new-window /two?once'])
    // No tab is made for this link in the test, so the site must not have been asked for the
    // address at all.
    if (mode === 'isolated') expect(site.asked).not.toContain('/two?once')
  })

  test('nor does a frame start another program', async () => {
    const page = await open('/app-frames')
    // The mail frame and the app object are refused, while the data: frame is let through. Sorting
    // is needed because the order of the reports is not fixed.
    await poll(() => page.run('refused.sort()')).toEqual(['frame-src', 'object-src'])
    // The rule that refuses them must not show in the document: it stays in standards mode and
    // gains no meta element.
    expect(await page.run('[document.compatMode, document.querySelector("meta")]')).toEqual([
      'CSS1Compat',
      null,
    ])
  })

  test('a download waits outside the folders of the person, and replaces no file', async () => {
    const page = await open('/one')
    // Takes a promise already under way, waits for it and then for the oldest download in the
    // queue, so each call has to be finished before the next begins.
    const nextDownload = async (begin: Promise<unknown>) => {
      await begin
      return vi.waitUntil(() => downloads.shift(), 20_000)
    }
    // `taken` gets a file that must survive. `free` lies in a folder that the test does not
    // create, so saving has to make it.
    const [taken, free] = [path.join(real.folder, 'taken'), path.join(real.folder, 'new', 'free')]
    await writeFile(taken, 'mine')

    const linked = await nextDownload(clickLink(page, '<a href="/file">link</a>'))
    expect([linked.page === page, linked.origin, linked.name]).toEqual([true, site.origin, '보고서.txt'])
    await expect(linked.saveAs(taken)).rejects.toThrow('EEXIST')
    const typed = await nextDownload(page.load(`${site.otherOrigin}/file`))
    // A download that a page starts carries the origin of that page, but an address loaded
    // directly has none.
    expect(typed.origin).toBe(null)
    typed.cancel()
    const own = await nextDownload(clickLink(page, '<a href="data:text/csv,a;b" download="표.csv">link</a>'))
    await own.saveAs(free)
    const link = "{ href: URL.createObjectURL(new Blob(['덱'])), download: '덱.html' }"
    // The host page belongs to the application itself, and its downloads are marked as own.
    const ours = await nextDownload(host.run(`Object.assign(document.createElement('a'), ${link}).click()`))
    expect([linked.own, own.own, ours.own, ours.name]).toEqual([undefined, undefined, true, '덱.html'])
    ours.cancel()

    expect([await readFile(taken, 'utf8'), await readFile(free, 'utf8')]).toEqual(['mine', 'a;b'])
    // Covers the refused, the cancelled and the saved downloads: in each case no waiting file may
    // be left.
    await poll(() => readdir(path.join(real.folder, 'data', 'waiting-downloads'))).toEqual([])
    expect(page.url()).toBe(`${site.origin}/one`)
  })

  test('a site is refused the place, notices, the microphone, the screen, the clipboard and folders without a question', async () => {
    const page = await open('/one')
    // The answers keep the order of the requests. Failures are turned into values, so that one
    // refusal does not hide the others. Code 1 is the geolocation error for a denied permission.
    const wishes = `Promise.all([
      new Promise((end) => navigator.geolocation.getCurrentPosition(end, ({ code }) => end(code))),
      Notification.requestPermission(),
      navigator.mediaDevices.getUserMedia({ audio: true }).catch(({ name }) => name),
      navigator.mediaDevices.getDisplayMedia().catch(({ name }) => name),
      navigator.permissions.query({ name: 'clipboard-read' }).then(({ state }) => state),
      typeof showDirectoryPicker,
    ])`
    expect(await page.run(wishes, { gesture: true })).toEqual([
      1,
      'denied',
      'NotAllowedError',
      'NotAllowedError',
      mode === 'plain' ? 'denied' : 'prompt', // For an embedded page the browser asks the application.
      'undefined',
    ])
    // Our own page mirrors other windows, and checks whether a copied secret is still in the clipboard.
    const ours = ['display-capture', 'clipboard-read'].map(
      (name) => `navigator.permissions.query({ name: '${name}' }).then(({ state }) => state)`,
    )
    // The list turns into text with commas between its entries, which makes it the content of the
    // array in the script.
    expect(await host.run(`Promise.all([${ours}])`)).toEqual(['prompt', 'granted'])
  })

  test('the sound of a call is heard until its page goes', async () => {
    const page = await open('/one')
    // Plays an oscillator through a media stream in an audio element instead of sending it to the
    // speakers directly.
    const call = `{ const context = new AudioContext(), tone = context.createOscillator(), line = context.createMediaStreamDestination()
      tone.connect(line); tone.start()
      Object.assign(document.body.appendChild(new Audio()), { srcObject: line.stream }).play(); 0 }`
    let loudest: number | null = 0
    await listenToMeeting(page, (block) => {
      // A block of null tells that the page has gone, and is kept as it is so that the last poll
      // can see it.
      loudest = block && Math.max(...block.samples)
    })
    await page.run(call, { gesture: true })
    // A plain oscillator swings between -1 and 1, so a peak above 0.9 shows that the sound arrives
    // at nearly full strength.
    await poll(() => loudest).toBeGreaterThan(0.9)
    await page.load(`${site.origin}/two`)
    await poll(() => loudest).toBe(null)
  })

  if (mode === 'isolated') {
    test('Google Meet may ask for the microphone, and never for the camera', async () => {
      const page = await open('/one')
      const { devtools, browser } = real.host()
      const { targetInfos } = await browser.send('Target.getTargets')
      const targetId = targetInfos.find(({ url }) => url === page.url())?.targetId ?? ''
      const session = devtools.session(
        (await browser.send('Target.attachToTarget', { targetId, flatten: true })).sessionId,
      )
      // Answers requests to the Meet origin with a small page of the test's own, so the page has
      // the real origin without the network. The body has to be base64.
      session.on('Fetch.requestPaused', ({ requestId }) =>
        session.send('Fetch.fulfillRequest', { requestId, responseCode: 200, body: btoa('<p>call') }),
      )
      await session.send('Fetch.enable', { patterns: [{ urlPattern: `${MEET_ORIGIN}/*` }] })
      const url = `${MEET_ORIGIN}/abc-defg-hij`
      await page.load(url)
      const ask = (what: string) =>
        page.run(`navigator.mediaDevices.getUserMedia(${what}).then(() => 'got', ({ name }) => name)`)

      // Forgets the calls of earlier tests but keeps the refusing answer, so the list below holds
      // this request alone.
      permit.mockClear()
      expect(await ask('{ audio: true }')).toBe('NotAllowedError')
      expect(permit.mock.calls.map(([, request]) => request)).toEqual([
        { kind: 'media', url, mainFrame: true, mediaTypes: ['audio'] },
      ])
      permit.mockResolvedValue(true)
      // Even with a permit that agrees to everything, a request that includes the camera fails as
      // a whole.
      expect([await ask('{ audio: true }'), await ask('{ audio: true, video: true }')]).toEqual([
        'got',
        'NotAllowedError',
      ])
      // mockClear would not undo the changed answer, and later tests count on a refusal.
      permit.mockResolvedValue(false)
    })
  }

  // Must be the last test, since the test's own connection to the host page is lost too.
  test('a view comes back after a crash of its host or of the browser', async () => {
    const page = await open('/one')
    const crashes = [
      () => void host.session.send('Page.crash').catch(() => {}), // This call never returns.
      () => process.kill(real.host().processId, 'SIGKILL'),
    ]
    for (const crash of crashes) {
      // Listens before the crash, so that the event cannot come too early to be heard.
      const reloaded = new Promise<void>((resolve) => host.window.on('reloaded', resolve))
      crash()
      await reloaded
      // The same handle must go on working with its page loaded again. It is polled because the
      // page may still be loading when the host has come back.
      await poll(() => page.run('document.title')).toBe('하나')
      expect([page.destroyed, page.url()]).toEqual([false, `${site.origin}/one`])
    }
  })
})
