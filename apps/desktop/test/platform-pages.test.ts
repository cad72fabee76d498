// The application's pages in a real headless browser: which of them may send messages, and where they may navigate.

import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { afterAll, beforeAll, beforeEach, expect, vi } from 'vitest'
import {
  type AppWindow,
  createDesktopPlatform,
  type DesktopPlatform,
  type Sender,
} from '../src/main/platform'
import { ChromiumHost, type PageTarget } from '../src/main/platform/chromium/chromium-host'
import { DevTools } from '../src/main/platform/chromium/devtools'
import { BINDING } from '../src/main/platform/chromium/in-page/script'

/**
 * The spy still runs the real method. Its records give the tests what the platform keeps to
 * itself: the results hold the promise of the page, the contexts the host that launched it.
 */
const launch = vi.spyOn(ChromiumHost.prototype, 'launch')
const test = testWith('/bin/sh')

/** Too long for a single protocol message, and ends with half an emoji. */
const LARGE = `${'명함 "😀"\n'.repeat(70_000)}\ud83d`

const exit = vi.fn()
/**
 * Collects what pages send on the `say` channel. Entries keep their order of arrival, and
 * `beforeEach` empties the list, so tests can rely on positions.
 */
const said: string[] = []
let folder: string
let platform: DesktopPlatform
let window: AppWindow
let page: PageTarget

const openWindow = () =>
  platform.openWindow({ page: 'index.html', title: '제목', width: 900, height: 600, background: '#ffffff' })

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'pelmoria-platform-'))
  const bin = path.join(folder, 'bin')
  const pages = path.join(folder, 'pages')
  await mkdir(bin)
  await mkdir(pages)
  await writeFile(path.join(pages, 'index.html'), '<title>pelmoria</title><script src="first.js"></script>')
  // Each load of the index page adds one 'first script' to `said`. The tests count these entries
  // to see how often a document was loaded.
  await writeFile(path.join(pages, 'first.js'), "test.message('say', 'first script')")
  await writeFile(path.join(pages, 'frame.html'), '<title>frame</title>')
  // This page reports its origin whenever it loads, and loads itself again when it gets a message.
  await writeFile(
    path.join(pages, 'card.html'),
    "<script>onmessage = () => location.reload(); parent.postMessage('own ' + origin, '*')</script>",
  )
  // This page fetches the address it is sent and passes on the text, or 'refused' when the fetch
  // fails.
  await writeFile(
    path.join(pages, 'curious.html'),
    `<script>onmessage = ({ data }) => fetch(data).then((response) => response.text(), () => 'refused')
      .then((text) => parent.postMessage(text, '*'))</script>`,
  )
  // Records the addresses that would open in the person's browser.
  const opener = path.join(bin, 'xdg-open')
  await writeFile(opener, `#!/bin/sh\nprintf '%s\\n' "$1" >> '${folder}/opened'\n`, { mode: 0o700 })
  // The folder comes first in the path, so the recording script is found before a real `xdg-open`.
  // This has to happen before the platform is created, because the environment is copied there.
  vi.stubEnv('PATH', `${bin}:${process.env.PATH}`)

  platform = createDesktopPlatform(
    {
      name: 'pelmoria',
      version: '1.2.3',
      packaged: false,
      data: path.join(folder, 'data'),
      resources: folder,
      pages,
      icon: await readFile(new URL('../src/main/icons/icon.png', import.meta.url)),
      // In the page the channels become the global `test`, so `test.request` in the scripts below
      // has nothing to do with the test function of this file.
      bridge: (channels) => Object.assign(globalThis, { test: channels }),
    },
    // Otherwise the browser would add the app to the desktop menu of whoever runs the tests.
    { env: { ...process.env, XDG_DATA_HOME: path.join(folder, 'share') }, exit },
  )
  platform.handle('echo', (_sender, ...args) => args)
  // The pushes are put off with `setImmediate`, so the handler returns its answer before they are
  // sent. The large one stands between two small ones, which could overtake it if order were not
  // kept.
  platform.handle('large', () => {
    setImmediate(() => {
      for (const news of ['first', LARGE, 'last']) window.send('news', news)
    })
    return LARGE
  })
  platform.handle('fail', () => {
    throw new Error('그런 폴더가 없어요')
  })
  // A message from a sender that the window does not trust is marked, so the exact comparisons of
  // `said` fail if one gets through.
  platform.on('say', (sender: Sender, text) => {
    said.push(`${text}${sender.trustedBy(window) ? '' : ' (stranger)'}`)
  })
  await platform.start({ headless: true })
})

// The list is emptied before the new window opens, otherwise its first message could be lost.
// Waiting for that message means that each test starts with a loaded page and exactly one entry in
// `said`.
beforeEach(async () => {
  said.length = 0
  await window?.destroy()
  window = await openWindow()
  page = await launch.mock.results.at(-1)?.value
  await vi.waitFor(() => expect(said).toEqual(['first script']))
})

// The browser has to be gone before its folder is removed. The platform is undefined if the setup
// failed early.
afterAll(async () => {
  await platform?.quit()
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true, force: true })
})

/** Runs a script in the page as if the person had triggered it. */
const inPage = async (expression: string): Promise<unknown> => {
  const { result, exceptionDetails } = await page.session.send('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  })
  // The description contains the text of the page's error, so tests can match it with
  // `rejects.toThrow`.
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description)
  return result.value
}

/**
 * A host is the `this` of a `launch` call; the newest call gives the one in use.
 */
const host = () => launch.mock.contexts.at(-1) as ChromiumHost

/**
 * Until something has been opened there is no file, and the result is a list with one empty
 * string.
 */
const openedAddresses = async () =>
  (await readFile(path.join(folder, 'opened'), 'utf8').catch(() => '')).trim().split('\n')

test('the first start leaves no entry in the menu that would open pages without the application', async () => {
  const menu = path.join(folder, 'share', 'applications')
  const [entry = ''] = await vi.waitFor(async () => {
    const names = await readdir(menu)
    expect(names).toHaveLength(1)
    return names
  }, 5000)
  // The entry may exist before it is marked as hidden, so the content is awaited separately from
  // the name.
  await vi.waitFor(
    async () => expect(await readFile(path.join(menu, entry), 'utf8')).toContain('\nNoDisplay=true\n'),
    5000,
  )
})

test('requests are answered, failures arrive with their text, pushes reach each listener until it is removed', async () => {
  // Plain JSON would turn undefined into null in a list and a typed array into an ordinary object.
  // The expected values show that both keep their kind.
  const echoed = await inPage(`test.request('echo', { a: '가' }, undefined, new Float32Array([0.5]))
    .then(([record, nothing, array]) => [record.a, typeof nothing, array.constructor.name, array[0]])`)
  expect(echoed).toEqual(['가', 'undefined', 'Float32Array', 0.5])
  await expect(inPage(`test.request('fail')`)).rejects.toThrow('그런 폴더가 없어요')
  await expect(inPage(`test.request('nowhere')`)).rejects.toThrow('nothing answers nowhere')

  // The same function is registered twice and counts as two listeners. Removing one must leave the
  // other, so after that each push is heard once instead of twice.
  await inPage(`{
    const note = (text) => test.message('say', text)
    globalThis.removers = [test.on('news', note), test.on('news', note)]
  }`)
  window.send('news', '소식')
  await vi.waitFor(() => expect(said.slice(1)).toEqual(['소식', '소식']))
  await inPage('removers[0]()')
  window.send('news', 'more')
  window.send('news', 'last')
  await vi.waitFor(() => expect(said.slice(3)).toEqual(['more', 'last']))
})

test.each([
  ['are fetched', '', true],
  ['cannot be fetched', `globalThis.fetch = ((real) => () => real('/gone'))(fetch)`, false],
])('large messages that %s arrive whole, once and in order', async (_how, before, fetched) => {
  // `take` may already be spied on by the other case, so earlier results are cleared before
  // counting.
  const take = vi.spyOn(host().oneTime, 'take')
  take.mockClear()
  await inPage(`{ ${before} }`)
  // The listener is added before the request, so no push can be missed. Texts are shortened to
  // 'large' or 20 characters, which keeps a failed comparison readable.
  const heard = await inPage(`new Promise(async (resolve) => {
    const heard = []
    const note = (text) => heard.push(text === ${JSON.stringify(LARGE)} ? 'large' : text.slice(0, 20))
    test.on('news', (text) => {
      note(text)
      if (text === 'last') resolve(heard)
    })
    note(await test.request('large'))
  })`)
  expect(heard).toEqual(['large', 'first', 'large', 'last'])
  // Two texts are large, the answer and the middle push. When fetching works both are taken by
  // address; when it fails nothing is taken, yet the same four messages arrive.
  expect(take.mock.results.filter(({ value }) => value)).toHaveLength(fetched ? 2 : 0)
})

test('a large message that the old document never got holds up no new one, and is not kept', async () => {
  // This `fetch` reports the address and then never finishes, so the document goes away while its
  // large answer is still waiting.
  await inPage(`{
    globalThis.fetch = (path) => new Promise(() => test.message('say', path))
    void test.request('large')
  }`)
  await vi.waitFor(() => expect(said[1]).toMatch(/^\/once\//))
  await inPage('location.reload()')
  await vi.waitFor(() => expect(said[2]).toBe('first script'))
  expect(await inPage(`test.request('echo', 1)`)).toEqual([1])
  // The address that the old document was told is in `said[1]`. After the reload it must lead to
  // nothing.
  expect(await inPage(`fetch('${said[1]}').then(({ status }) => status)`)).toBe(404)
})

test('a sandbox page cannot read a one-time text, even when it is told the address', async () => {
  // The frame gets the full address, origin included, because a path alone would point to the
  // sandbox's own host. Without `allow-same-origin` its origin is opaque, so reading the answer is
  // refused.
  await host().oneTime.offer('"secret"', async (address) => {
    const heard = await inPage(`new Promise((resolve) => {
      addEventListener('message', ({ data }) => resolve(data), { once: true })
      const frame = document.createElement('iframe')
      frame.setAttribute('sandbox', 'allow-scripts')
      frame.src = 'https://sandbox.pelmoria.internal/curious.html'
      frame.onload = () => frame.contentWindow.postMessage(origin + '${address}', '*')
      document.body.append(frame)
    })`)
    expect(heard).toBe('refused')
    const cache = await inPage(`fetch('${address}').then(({ headers }) => headers.get('cache-control'))`)
    expect(cache).toBe('no-store')
  })
})

test('only the top frame is heard, even when every frame has the raw way out', async () => {
  // One frame can have several script contexts over time, as its first empty document is replaced.
  // All of them are collected, and the set then counts the frames themselves.
  const worlds: { uniqueId: string; frame: string }[] = []
  page.session.on('Runtime.executionContextCreated', ({ context }) => {
    if (context.auxData?.isDefault)
      worlds.push({ uniqueId: context.uniqueId, frame: context.auxData.frameId })
  })
  await inPage(`Promise.all([{ src: 'frame.html' }, {}, { src: 'frame.html', sandbox: 'allow-scripts allow-same-origin' }]
    .map((attributes) => new Promise((resolve) => {
      const frame = document.createElement('iframe')
      for (const name in attributes) frame.setAttribute(name, attributes[name])
      frame.onload = resolve
      document.body.append(frame)
    })))`)
  const frames = new Set(worlds.map(({ frame }) => frame))
  expect(frames.size).toBe(3)

  // Our script removes this binding from the frames. The test restores it.
  await page.session.send('Runtime.removeBinding', { name: BINDING })
  await page.session.send('Runtime.addBinding', { name: BINDING })
  const scriptThatSays = (who: string) =>
    `${BINDING}(JSON.stringify({ type: 'message', channel: 'say', args: ['${who}'] }))`
  // Each context sends its frame's id, so a message that got through would show in `said`. The
  // absence of an exception proves that the binding was there to be called.
  for (const { uniqueId, frame } of worlds) {
    const { exceptionDetails } = await page.session.send('Runtime.evaluate', {
      expression: scriptThatSays(frame),
      uniqueContextId: uniqueId,
    })
    expect(exceptionDetails).toBeUndefined()
  }
  // The top frame speaks last. Once its message has arrived, the earlier ones would have arrived
  // too, so the exact comparison can follow without a pause.
  await inPage(scriptThatSays('top'))
  await vi.waitFor(() => expect(said).toContain('top'))
  expect(said).toEqual(['first script', 'top'])
})

test('a new document hears no answer to the old one, and the shell learns of it', async () => {
  const answers: ((text: string) => void)[] = []
  // The answers stay open until the test resolves them by hand, which lets it answer the old
  // document after the new one has asked.
  platform.handle('slow', () => new Promise((resolve) => answers.push(resolve)))
  const reloaded = vi.fn()
  window.on('reloaded', reloaded)

  // `pushState` changes the address but keeps the document, so it must not count as a reload.
  await inPage(`{ void test.request('slow'); history.pushState(null, '', '#part') }`)
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  expect(reloaded).not.toHaveBeenCalled()

  await inPage('location.reload()')
  await vi.waitFor(() => expect(said).toEqual(['first script', 'first script']))
  expect(reloaded).toHaveBeenCalledTimes(1)

  // Request numbers start again in each document.
  const answer = inPage(`test.request('slow')`)
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  // The old answer goes out first. If it were matched by request number alone, the new document
  // would receive 'old'.
  answers[0]?.('old')
  answers[1]?.('new')
  expect(await answer).toBe('new')
})

test('the page stays where it is, and web addresses open in the person’s browser', async () => {
  const there = await inPage('location.href')
  // Builds a script that adds a link and clicks it. The event is cancelable, so the page's own
  // listeners can stop the navigation.
  const clickScript = (attributes: string, keys = '') => `{
    const link = Object.assign(document.createElement('a'), { ${attributes} })
    document.body.append(link)
    link.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, composed: true, ${keys} }))
  }`
  await inPage(`open('https://example.com/?a=1&b=$(id)')`)
  await inPage(clickScript(`href: 'https://example.com/link'`))
  await inPage(clickScript(`href: 'https://example.com/tab', target: '_blank'`))
  await inPage(clickScript(`href: 'https://example.com/middle'`, 'ctrlKey: true'))
  await inPage(`location.href = 'https://example.com/script'`)
  await inPage(clickScript(`href: 'frame.html'`))
  await inPage(clickScript(`href: 'mailto:someone@example.com'`))
  await inPage(clickScript(`href: '#part'`))

  // The openers are separate processes and may write in any order, hence the sorting. The relative
  // page and the mail address must not appear in the list.
  await vi.waitFor(async () =>
    expect((await openedAddresses()).sort()).toEqual([
      'https://example.com/?a=1&b=$(id)',
      'https://example.com/link',
      'https://example.com/middle',
      'https://example.com/script',
      'https://example.com/tab',
    ]),
  )
  // Of all these attempts, only the jump within the page changes its address. A single 'first
  // script' confirms that no document was loaded anew.
  expect(await inPage('location.href')).toBe(`${there}#part`)
  expect(said).toEqual(['first script'])
})

test('a file of the person has a path, one made in the page has none', async () => {
  const file = path.join(folder, '사진 1.txt')
  await writeFile(file, 'x')
  await inPage(`{
    globalThis.input = Object.assign(document.createElement('input'), { type: 'file' })
    document.body.append(input)
  }`)
  // Without `returnByValue` the browser answers with a handle to the element, which the next call
  // needs to put the file in.
  const { result } = await page.session.send('Runtime.evaluate', { expression: 'input' })
  await page.session.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId })
  expect(await inPage('test.pathForFile(input.files[0])')).toBe(file)
  expect(await inPage(`test.pathForFile(new File(['x'], 'made.txt'))`)).toBeNull()
  expect(await inPage(`test.pathForFile('/etc/passwd')`)).toBeNull()
})

test('a sandbox page runs scripts of its own, apart from the application, and can load itself again', async () => {
  // The page reports once per load: the first two reports are answered with a message that makes
  // it reload, the third ends the test. The origin is 'null' each time because the frame lacks
  // `allow-same-origin`.
  const heard = inPage(`new Promise((resolve) => {
    const heard = []
    addEventListener('message', ({ source, data }) => {
      if (heard.push(data) === 3) resolve(heard)
      else source.postMessage('again', '*')
    })
    const frame = document.createElement('iframe')
    frame.setAttribute('sandbox', 'allow-scripts')
    frame.src = 'https://sandbox.pelmoria.internal/card.html'
    document.body.append(frame)
  })`)
  expect(await heard).toEqual(Array(3).fill('own null'))
})

test('a window that a frame opens past us is closed, and the page goes on', async () => {
  const tabs = vi.fn()
  // The listener shows that a tab really did appear. Without it, the count of one tab at the end
  // would also hold if nothing had opened.
  host().browser.on('Target.attachedToTarget', tabs)
  await inPage(`{
    const frame = document.createElement('iframe')
    document.body.append(frame)
    setTimeout(() => {
      frame.contentWindow.open('frame.html')
      test.message('say', 'went on')
    })
  }`)
  await vi.waitFor(() => expect(said).toContain('went on'))
  expect(tabs).toHaveBeenCalledTimes(1)
  await vi.waitFor(async () => {
    const { targetInfos } = await host().browser.send('Target.getTargets', { filter: [{ type: 'tab' }] })
    expect(targetInfos).toHaveLength(1)
  })
})

test('a window comes also when it was met late, between two documents', async () => {
  await window.destroy()
  const { session } = DevTools.prototype
  // Attaching is delayed by 150 ms, so the browser can move on to another document before the
  // application watches the page.
  const late = vi.spyOn(DevTools.prototype, 'session').mockImplementation(function (this: DevTools, id) {
    const { on, send } = session.call(this, id)
    const sendLate: typeof send = async (method, ...rest) => {
      if (method === 'Target.setAutoAttach') await pause(150)
      return send(method, ...rest)
    }
    return { on, send: sendLate }
  })
  window = await openWindow()
  late.mockRestore()
  page = await launch.mock.results.at(-1)?.value
  expect(page.url).toMatch(/^isolated-app:/)
  // The first entry is from the window that `beforeEach` opened, the second from the late one.
  await vi.waitFor(() => expect(said).toEqual(['first script', 'first script']))
})

test('a window that closes without a question is there again when it is needed', async () => {
  const hidden = vi.fn()
  window.on('hide', hidden)
  window.onClose(() => 'hide')
  // In a page's first moments the browser ignores its `beforeunload` listeners. The test imitates that.
  await inPage(`addEventListener('beforeunload', (event) => event.stopImmediatePropagation(), true)`)
  await host().browser.send('Target.closeTarget', { targetId: page.id })
  await vi.waitFor(() => expect(hidden).toHaveBeenCalledTimes(1))
  expect(window.destroyed).toBe(false)

  // The page itself was closed, so showing the window has to load it anew, which adds the second
  // 'first script'.
  await window.show()
  await vi.waitFor(() => expect(said).toEqual(['first script', 'first script']))
})

test('a window that the person brings back by hand counts as shown, and can be hidden again', async () => {
  await window.hide()
  await vi.waitFor(() => expect(window.minimized).toBe(true))
  await window.restore() // as the Dock does
  await vi.waitFor(() => expect(window.visible).toBe(true), 5000)
  await window.hide()
  expect(window.minimized).toBe(true)
})

test('the installed app that the person starts once more brings up the window that is there', async () => {
  const activate = vi.fn()
  const icon = { small: new Uint8Array(), large: new Uint8Array(), template: false }
  platform.tray({ icon, tip: '', menu: [], activate })
  // Launching the app would normally leave a second tab. The test expects the tray's `activate` to
  // be called instead, and the extra tab to be gone.
  await host().browser.send('PWA.launch', { manifestId: page.origin })
  await vi.waitFor(() => expect(activate).toHaveBeenCalledTimes(1), 10_000)
  await vi.waitFor(async () => {
    const { targetInfos } = await host().browser.send('Target.getTargets', { filter: [{ type: 'tab' }] })
    expect(targetInfos).toHaveLength(1)
  })
})

test('a page that crashes is loaded again', async () => {
  page.session.send('Page.crash').catch(() => {}) // This call never returns.
  await vi.waitFor(() => expect(said).toEqual(['first script', 'first script']), 5000)
  expect(await inPage(`test.request('echo', 1)`)).toEqual([1])
})

test('a browser that crashes comes back with the window and its page', async () => {
  const reloaded = vi.fn()
  window.on('reloaded', reloaded)
  // Killing the main browser process takes down the whole browser, unlike the crash of a single
  // page above.
  const { processInfo } = await host().browser.send('SystemInfo.getProcessInfo')
  process.kill(processInfo.find(({ type }) => type === 'browser')?.id ?? 0, 'SIGKILL')

  await vi.waitFor(() => expect(said).toEqual(['first script', 'first script']), 20_000)
  expect(reloaded).toHaveBeenCalledTimes(1)
  // The restart launched the window again, so the old `page` has a dead session and must be
  // replaced before `inPage` can be used.
  page = await launch.mock.results.at(-1)?.value
  expect(await inPage(`test.request('echo', 1)`)).toEqual([1])
  expect(exit).not.toHaveBeenCalled()
})
