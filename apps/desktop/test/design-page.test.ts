// Design pages in real sandboxed frames, inside a window of the real platform under the application's content policy.

import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { DESIGN_PAGE_POLICY, type DesignMessage } from '@pelmoria/contract'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { build } from 'esbuild'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, vi } from 'vitest'
import { drivenDesign } from './support/design-frame'
import { foreignFrame, pageIn } from './support/foreign-frame'
import { listenOutside } from './support/listen-outside'
import { type RealPlatform, realPlatform } from './support/real-platform'

const test = testWith('/bin/sh')

/** The web's responses in this test, by address. Everything else is an empty page. */
const WEB: Record<string, [type: string, body: string]> = {
  'https://cdn.jsdelivr.net/tall.css': ['text/css', '.tall { height: 100vh }'],
  'https://cdn.jsdelivr.net/allowed.js': ['text/javascript', 'document.title = "ran"'],
  'https://site.example/': ['text/html', '<body><script>document.write(origin)</script>'],
}

let desktop: RealPlatform
let page: Page
let design: ReturnType<typeof drivenDesign>
let props: object
let version = 0
const requestedUrls: string[] = []

const readBuiltPage = (name: string) =>
  readFile(path.join(String(process.env.PELMORIA_BUILD), 'ui', name), 'utf8')
const policyOf = (html: string) => /content="(default-src[^"]*)"/.exec(html)?.[1]?.replace(/\s+/g, ' ')

beforeAll(async () => {
  const { outputFiles } = await build({
    entryPoints: ['packages/ui/testing/design-frame-host.tsx'],
    bundle: true,
    minify: true,
    write: false,
  })
  const policy = `<meta http-equiv="Content-Security-Policy" content="${policyOf(await readBuiltPage('index.html'))}">`
  desktop = await realPlatform(
    {
      'index.html': `<!doctype html>${policy}<title>pelmoria</title><body style="margin: 0"><script src="host.js"></script>`,
      'host.js': outputFiles[0]?.text ?? '',
      'design-sandbox.html': await readBuiltPage('design-sandbox.html'),
      'site-sandbox.html': await readBuiltPage('site-sandbox.html'),
    },
    {},
  )
  await desktop.platform.start({ headless: true })
  await desktop.open({ width: 1000, height: 750 })
  page = await vi.waitUntil(() => desktop.browser.page(), 15_000)
  page.setDefaultTimeout(15_000)
  await page.route(/^https?:\/\/(?![^/]*pelmoria)/, (route) => {
    const url = route.request().url()
    requestedUrls.push(url)
    const [contentType, body] = WEB[url] ?? ['text/html', '']
    return route.fulfill({ contentType, body, headers: { 'access-control-allow-origin': '*' } })
  })
  design = drivenDesign(foreignFrame(page, 'design.html'))
})

afterAll(() => desktop?.remove())

const setProps = (changes: object) => {
  props = { ...props, ...changes }
  return page.evaluate(`show(${JSON.stringify(props)})`)
}

const messagesOf = async <Type extends DesignMessage['type']>(type: Type) =>
  (await page.evaluate<DesignMessage[]>('heard')).filter(
    (message): message is Extract<DesignMessage, { type: Type }> => message.type === type,
  )

const expectLast = <Type extends DesignMessage['type']>(type: Type) =>
  expect.poll(async () => (await messagesOf(type)).at(-1))

const expectSelection = () =>
  expect.poll(async () => (await messagesOf('selection')).at(-1)?.items.map(({ at }) => at))

const open = async (body: string, more: object = {}, height: number | null = 500) => {
  props = { width: 800, height: height ?? 900, live: true }
  const frame = { name: 'design.html', html: `<!doctype html>${body}`, updatedAt: ++version, height }
  await page.evaluate(`show(${JSON.stringify({ ...props, frame, ...more })}); heard.length = 0`)
  props = { ...props, frame, ...more }
  await expectLast('deck').toBeDefined()
}

const BOXES = `<style>body { margin: 0 } .box { position: absolute; width: 100px; height: 60px; background: #ddd }</style>
<h1 data-pmx-at="1" style="margin: 20px; width: 300px">봄 메뉴</h1>
<p data-pmx-at="2" style="margin: 20px; width: 300px">새 <b data-pmx-at="3">빵</b></p>
<div data-pmx-at="4" class="box" id="left" style="left: 40px; top: 320px; padding: 5px; transition: all 9s">왼쪽</div>
<div data-pmx-at="5" class="box" id="centred" style="left: 50%; top: 50%; translate: -50% -50%"></div>
<button data-pmx-at="6" class="box" style="left: 600px; top: 20px" onclick="this.remove()">주문</button>
<script>const parent = document.body; parent.insertAdjacentHTML('beforeend', '<i class="box" style="left: 600px; top: 400px"></i>')</script>`

test('a click picks an element and a drag a region, without pressing anything', async () => {
  await open(BOXES, { mode: 'pick' })
  await design.inMode('pick')
  await design.hover('button')
  await design.find('.hover').waitFor()
  // Playwright's pointer sends no event when it leaves a page, so the test does.
  await design.find('button').dispatchEvent('pointerout', { isPrimary: true })
  await design.find('.hover').waitFor({ state: 'detached' })
  await design.click('button')
  await expectLast('picked').toMatchObject({ at: 6, tag: 'button', selector: 'button', text: '주문' })
  await design.click('p b')
  await expectLast('picked').toMatchObject({ at: 3, selector: 'p > b', html: '<b>빵</b>' })

  await design.drag({ x: 5, y: 5 }, 400, 420)
  await expectLast('region').toMatchObject({
    x: 5,
    y: 5,
    w: 400,
    h: 420,
    text: '봄 메뉴 | 빵 | 왼쪽',
    count: 3,
  })
  await page.keyboard.press('c')
  await expectLast('key').toMatchObject({ key: 'comment' })
  expect(await messagesOf('picked')).toHaveLength(2)
  expect(await design.find('button').count()).toBe(1)
})

test('words are retyped in place, and Enter ends a Korean syllable before it ends the text', async () => {
  await open(BOXES, { mode: 'edit' })
  await design.inMode('edit')
  await design.startText('h1')
  const input = await page.context().newCDPSession(page)
  for (const text of ['ㅂ', '바', '밤'])
    await input.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
  await input.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 })
  await page.keyboard.insertText('밤')
  await page.keyboard.type(' 2')
  await page.keyboard.press('Enter')
  await expectLast('edit').toEqual({ type: 'edit', at: 1, edit: { text: '밤 2' } })

  // Another window has the focus for a while: the text is stored, and typing continues afterwards.
  await design.startText('h1')
  await page.keyboard.type('밤')
  await design
    .find('h1')
    .evaluate((title) => title.dispatchEvent(new FocusEvent('focusout', { bubbles: true })))
  await expectLast('edit').toMatchObject({ edit: { text: '밤' } })
  await page.keyboard.type(' 3\n')
  await expectLast('edit').toMatchObject({ edit: { text: '밤 3' } })

  await design.startText('#left')
  await page.keyboard.type('gone')
  await page.keyboard.press('Escape')
  await expect.poll(() => design.find('#left').textContent()).toBe('왼쪽')

  await design.startText('button')
  await page.keyboard.type('a b')
  await design.click('i')
  await expectLast('edit-miss').toMatchObject({ text: false })
  await design.click('p', 2)
  await expectLast('edit-miss').toMatchObject({ text: true })
  expect((await messagesOf('edit')).slice(3)).toEqual([{ type: 'edit', at: 6, edit: { text: 'a b' } }])
})

test('Shift and Enter begin a new line, which the layout of the file does not', async () => {
  await open('<h1 data-pmx-at="1" style="line-height: 50px">봄\n  메뉴</h1>', { mode: 'edit' })
  await design.inMode('edit')
  await design.startText('h1')
  const titleHeight = () => design.find('h1').evaluate((title) => title.clientHeight)
  expect(await titleHeight()).toBe(50)
  await page.keyboard.press('End')
  await page.keyboard.press('Shift+Enter')
  await page.keyboard.type('2')
  await page.keyboard.press('Enter')
  await expectLast('edit').toMatchObject({ edit: { text: '봄 메뉴\u20282' } })
  expect(await titleHeight()).toBe(100)
})

test('elements are moved with snapping, resized and nudged, also in a scaled frame', async () => {
  await open(BOXES, { mode: 'edit', style: { scale: '0.5', transformOrigin: '0 0' } })
  await design.inMode('edit')
  await design.drag('#centred', 40, 20)
  await expectLast('edit').toMatchObject({ at: 5, edit: { move: { x: -10, y: -10 } } })

  // The drag brings its left edge close to the heading's, and its middle close to a box's top. Both snap.
  await design.drag('#left', -16, 44, () => design.find('.guide').first().waitFor())
  await expectLast('edit').toMatchObject({ at: 4, edit: { move: { x: -20, y: 45 } } })
  await expectLast('selection').toMatchObject({ items: [{ at: 4, dw: 10, inline: { left: '40px' } }] })
  await design.resize('#left', 50, 12)
  await expectLast('edit').toMatchObject({ at: 4, edit: { size: { w: 160, h: 82 } } })

  await design.drag({ x: 4, y: 4 }, 340, 150)
  await expectSelection().toEqual([1, 2])
  await page.keyboard.down('Alt')
  await design.drag('h1', 4, 0)
  await page.keyboard.up('Alt')
  await expectLast('edits').toMatchObject({
    items: [1, 2].map((at) => ({ at, edit: { move: { x: 4, y: 0 } } })),
  })

  await page.keyboard.press('Shift+ArrowLeft')
  await expectLast('key').toMatchObject({ key: 'ArrowLeft', shift: true })
  await setProps({ nudge: { dx: 250, dy: 0, seq: 1 } })
  await setProps({ select: [999, 1] })
  await expectLast('selection').toMatchObject({ items: [{ at: 1, tx: 104 }] })

  await page.keyboard.press('Escape')
  await expectSelection().toEqual([])
})

test('a page that is about to be removed reports a press before it answers', async () => {
  await open(BOXES, { mode: 'edit' })
  await design.hover('#left')
  await page.mouse.down()
  await setProps({ leaving: true })
  await expectLast('left').toBeDefined()
  const types = (await page.evaluate<DesignMessage[]>('heard')).map(({ type }) => type)
  expect(types.filter((type) => type === 'busy' || type === 'left')).toEqual(['busy', 'left'])
  await page.mouse.up()
})

test('in touch mode a press only selects, and the host starts the text', async () => {
  await open(BOXES, { mode: 'touch', select: [4], pins: [5, 999] })
  await expectSelection().toEqual([4])
  await expectLast('boxes').toMatchObject({ items: [{ at: 5, x: 350, y: 220, w: 100, h: 60 }] })
  await setProps({ editText: { at: 1 } })
  await design.find('h1:focus').waitFor()
  await page.keyboard.insertText('여름')
  await design.drag('#centred', 50, 50)
  await expectSelection().toEqual([5])
  expect(await messagesOf('edit')).toEqual([{ type: 'edit', at: 1, edit: { text: '여름' } }])
})

test('a slide reports its steps and notes, and its website runs once its step shows', async () => {
  const embed = (url: string) =>
    `<iframe src="${url}" style="position: absolute; left: 10px; top: 99px"></iframe>`
  await open(
    `<script>addEventListener('transitionrun', () => { document.title = 'flashed' })</script>
    <h1 data-morph="title" data-step="-2" style="margin: 0; height: 40px">제목</h1><p data-step="3x">셋</p>
    <div data-step="2">${embed('https://site.example')}${embed('http://plain.example')}</div>
    <aside data-notes> 천천히 </aside>`,
    { step: 0, embeds: true },
  )
  await expectLast('deck').toMatchObject({ steps: 3, notes: '천천히' })
  await expectLast('morph').toMatchObject({ items: [{ id: 'title', x: 8, y: 8, h: 40 }] })
  await expect.poll(() => design.find('[data-pmx-hidden]').count()).toBe(2)
  expect(await design.find('html').evaluate(() => document.title)).toBe('')
  await expectLast('embeds').toMatchObject({ items: [] })

  // Pause the animation, so that the test can examine it.
  await design.find('h1').evaluate((title) => {
    title.animate = (frames, timing) =>
      Object.assign(Element.prototype.animate.call(title, frames, timing), { playbackRate: 0 })
  })
  await setProps({ step: 2, morph: { from: [{ id: 'title', x: 0, y: 300, w: 90, h: 9 }], ms: 5000, seq: 1 } })
  await expect
    .poll(() => design.find('h1').evaluate((title) => title.getAnimations()[0]?.effect?.getTiming().duration))
    .toBe(2000)
  const site = foreignFrame(page, 'https://site.example/')
  const shown = pageIn(site).frameLocator('iframe').locator('body')
  await expect.poll(() => shown.innerText()).toBe('https://site.example')
  expect(await site.boundingBox()).toEqual({ x: 10, y: 99, width: 304, height: 154 })
  await setProps({ step: 1 })
  await site.waitFor({ state: 'detached' })
})

const BELOW = '<div style="height: 600px"></div>'
const NO_MARGIN = '<style>body { margin: 0 }</style>'

test('a size that a script takes from the view does not outrun the frame for ever', async () => {
  const script = `(onresize = () => (document.body.style.height = innerHeight + 100 + 'px'))()`
  await open(`${NO_MARGIN}<body><script>${script}</script>`, {}, null)
  const settled = await vi.waitFor(async () => {
    const reports = await messagesOf('height')
    const frameHeight = await design.find('html').evaluate(async () => {
      for (let frames = 0; frames < 10; frames++) await new Promise(requestAnimationFrame)
      return document.documentElement.clientHeight
    })
    expect(await messagesOf('height')).toEqual(reports)
    expect(frameHeight).toBe(reports.at(-1)?.height)
    return frameHeight
  })
  expect(settled).toBeLessThan(2000)
})

for (const [name, body, height] of [
  [
    'a rule',
    `${NO_MARGIN}<style>@media screen { p { margin: 0; min-height: 100dvh } }</style><p></p>${BELOW}`,
    1500,
  ],
  ['a body with its margin', '<body style="height: 100vh">', 916],
  ['per cent', `${NO_MARGIN}<style>html, body, main { height: 100% }</style><main></main>${BELOW}`, 1500],
  [
    'a stylesheet from a CDN',
    `${NO_MARGIN}<link rel="stylesheet" href="https://cdn.jsdelivr.net/tall.css"><div class="tall"></div>${BELOW}`,
    1500,
  ],
  [
    'rules that come late and make it lower',
    `${NO_MARGIN}<style>main { height: 3000px }</style><main></main>${BELOW}<script>
    addEventListener('resize', () => document.head.insertAdjacentHTML('beforeend', '<style>main { height: 100vh }</style>'), { once: true })</script>`,
    1500,
  ],
  [
    'a script',
    `${NO_MARGIN}<main></main>${BELOW}<script>
    (onresize = () => (document.querySelector('main').style.height = innerHeight + 'px'))()</script>`,
    1500,
  ],
  ['its longer side', `${NO_MARGIN}<style>main { height: 100vmax }</style><main></main>${BELOW}`, 1500],
  ['nothing, after a higher page', '<p>짧다</p>', 900],
] as const) {
  test(`a page settles whose height follows the view by ${name}`, async () => {
    await open(body, {}, null)
    const heights = () =>
      design.find('html').evaluate((root) => ({ frame: root.clientHeight, page: root.scrollHeight }))
    await expect.poll(heights).toEqual({ frame: height, page: height })
  })
}

test('the end of a page shows when its body scrolls by itself, and when words appear on scrolling', async () => {
  await open(
    `<style>html, body { height: 100%; overflow-x: hidden } p { visibility: hidden }</style>${BELOW}${BELOW}<p>끝</p><script>
    const last = document.querySelector('p')
    onscroll = () => last.getBoundingClientRect().top < innerHeight * 0.8 && (last.style.visibility = 'visible')</script>`,
    {},
    null,
  )
  const isEndVisible = () =>
    design.find('p').evaluate((last) => {
      const { x, y } = last.getBoundingClientRect()
      return document.elementFromPoint(x + 1, y + 1) === last
    })
  await expect.poll(isEndVisible).toBe(true)
})

test('a design loads only what its policy allows, and reaches neither the window nor the engine', async () => {
  expect(policyOf(await readBuiltPage('design-sandbox.html'))).toBe(DESIGN_PAGE_POLICY)
  const home = page.url()
  requestedUrls.length = 0
  await open(`<base href="https://base.example/"><script src="https://cdn.jsdelivr.net/allowed.js"></script>
    <script src="https://evil.example/script"></script><link rel="stylesheet" href="https://evil.example/style">
    <img src="https://pictures.example/a.png"><img src="file:///etc/passwd">
    <iframe src="https://evil.example/frame"></iframe><iframe src="${home}"></iframe>
    <iframe srcdoc="<script>fetch('https://evil.example/inner')</script>"></iframe><object data="https://evil.example/object"></object>
    <p><a href="https://evil.example/link">링크</a></p><form action="https://evil.example/form"></form>`)
  const succeeded = await design.find('html').evaluate(async () => {
    const tries: Record<string, () => unknown> = {
      title: () => document.title,
      bridge: () => Reflect.get(window, 'test'),
      parent: () => parent.document.title,
      storage: () => indexedDB.open('any'),
      fetch: () => fetch('https://evil.example/fetch'),
      popup: () => window.open('https://evil.example/popup'),
      form: () => document.forms[0]?.submit(),
      top: () => Object.assign(parent.location, { href: 'https://evil.example/top' }),
    }
    const results = await Promise.allSettled(Object.values(tries).map(async (attempt) => attempt()))
    return Object.keys(tries).filter((_, index) => Reflect.get(results[index] ?? {}, 'value'))
  })
  expect(succeeded).toEqual(['title'])
  await design.click('a')
  expect(await design.find('a').count()).toBe(1)

  // Messages of another frame do not count as the design's.
  await page.evaluate(
    `postMessage({ source: 'pelmoria-design', type: 'edit', at: 1, edit: { text: '' } }, '*')`,
  )
  await design
    .find('html')
    .evaluate(() => void setTimeout(() => location.assign('https://evil.example/move')))
  await design.find('a[href$="/link"]').waitFor({ state: 'detached' })

  expect(await messagesOf('edit')).toEqual([])
  expect(page.url()).toBe(home)
  expect(requestedUrls.sort()).toEqual([
    'https://cdn.jsdelivr.net/allowed.js',
    'https://pictures.example/a.png',
  ])
})

test('a page that keeps things, forbids inline scripts and ends in a comment is drawn, and edited with a finger', async () => {
  const forbids = `<meta http-equiv="Content-Security-Policy" content="script-src 'self'">`
  await open(
    `${BOXES}<ul></ul><script>
      const bought = JSON.parse(localStorage.getItem('bought') ?? '["우유"]')
      localStorage.setItem('bought', bought + document.cookie)
      document.querySelector('ul').textContent = localStorage.bought
    </script>${forbids}<!-- 끝`,
    { mode: 'edit' },
  )
  await design.inMode('edit')
  expect(await design.find('ul').textContent()).toBe('우유')
  await design.hover('h1')
  const touches = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    touches.send('Input.dispatchTouchEvent', { type, touchPoints })
  await touch('touchStart', { x: 90, y: 350 })
  for (const x of [120, 150, 180]) await touch('touchMove', { x, y: 350 })
  await touch('touchEnd')
  await expectLast('edit').toMatchObject({ at: 4, edit: { move: { x: expect.any(Number) } } })
})

test('a design gets no peer connection', async () => {
  const { stun, reached } = await listenOutside()
  await open(`<script>
    const peer = new RTCPeerConnection({ iceServers: [{ urls: '${stun}' }] })
    peer.createDataChannel('')
    peer.setLocalDescription()
  </script>`)
  // A connection that gets out would stay "new", since nobody answers it.
  await expect.poll(() => design.find('html').evaluate(`peer.iceConnectionState`)).toBe('failed')
  expect(reached).toEqual([])
})
