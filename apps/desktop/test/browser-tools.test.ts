// The agents' browser tools and their page scripts, on real pages under a strict content policy.
import { randomUUID } from 'node:crypto'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { connectTo } from '@pelmoria/engine/testing/tool-client'
import { refOf, SHOP_KEY, type Shop, startShop } from '@pelmoria/stand-ins/shop'
import { afterAll, expect, onTestFinished, vi } from 'vitest'
import { BrowserHost } from '../src/main/browser/browser-host'
import { VAULT_WORLD } from '../src/main/browser/page-scripts'
import { CAPTURE_JS } from '../src/main/browser/page-scripts/capture'
import { AllowedSites } from '../src/main/browser/tools/allowed-sites'
import { BrowserTools } from '../src/main/browser/tools/browser-tools'
import { FilledSecrets } from '../src/main/browser/tools/filled-secrets'
import {
  FILL_COPY,
  NEW_PASSWORD_COPY,
  PAGE_COPY,
  PASSWORD_REFUSED,
  REQUEST_FILL_COPY,
  SHOT_COPY,
} from '../src/main/browser/tools/texts'
import type { WebViews } from '../src/main/platform'
import { type RealPlatform, realPlatform } from './support/real-platform'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, '/bin/sh')

const VALUES: Record<string, string> = { username: 'minji', password: 'salt bread!42', totp: '482913' }
const NEW_PASSWORD = 'new password!7'

let screen: VirtualScreen
let shop: Shop
let real: RealPlatform
let views: WebViews
let runInOwnPage: Awaited<ReturnType<RealPlatform['open']>>['run']
let started: Promise<void> | undefined

const start = async () => {
  screen = await VirtualScreen.open()
  shop = await startShop()
  real = await realPlatform(
    { 'index.html': '<!doctype html>' },
    { env: { ...shop.env, DISPLAY: screen.display } },
  )
  await real.platform.start({ headless: false })
  const { window, run } = await real.open({})
  runInOwnPage = run
  views = real.platform.webViews(() => window, {
    partition: 'test',
    permit: async () => false,
    onDownload: () => {},
  })
}

afterAll(async () => {
  await real?.remove()
  await shop?.close()
  screen?.close()
})

/** Opens a conversation whose tab shows this body. Its vault allows everything on the shop's site. */
const open = async (body: string | (() => string), folder = '') => {
  started ??= start()
  await started
  const host = new BrowserHost({ createView: () => views.create(), emit: () => {} })
  onTestFinished(() => host.forget('a'))
  const vault = {
    used: vi.fn(),
    save: vi.fn(() => ({ ok: true as const, value: NEW_PASSWORD })),
    requestFill: vi.fn(() => ({ ok: true as const, name: 'shop', missing: ['OTHER'] })),
  }
  const client = await connectTo(
    await new BrowserTools(host, new FilledSecrets(), async (text) => text, new AllowedSites()).browserMcpFor(
      'a',
      {
        login: (_key, _name, field) => ({
          value: VALUES[field] ?? '',
          origins: [shop.url],
          used: vault.used,
        }),
        newPassword: () => ({ origin: shop.url, name: 'shop', save: vault.save }),
        requestFill: vault.requestFill,
      },
    ),
  )
  /** Calls a tool. Returns the text of its result, with "! " before an error. */
  const call = async (name: string, input = {}) => {
    const { content, isError } = await client.callTool({ name: `browser_${name}`, arguments: input })
    const [{ type, text }] = content as [{ type: string; text?: string }]
    return `${isError ? '! ' : ''}${text ?? type}`
  }
  const page = `${folder}/${randomUUID().slice(0, 8)}`
  shop.pages[page] = typeof body === 'string' ? body : body()
  await call('navigate', { url: shop.url + page })
  const snapshot = await call('snapshot')
  return {
    ...vault,
    host,
    client,
    call,
    snapshot,
    url: shop.url + page,
    run: (code: string, world?: string) => host.aiContents('a').run(code, { world }),
    fill: (field: string, { ref = '1', submit = false } = {}) =>
      call('fill_secret', { ref, secret: 'shop', field, submit }),
  }
}

test('a snapshot names the elements by region, then those of the frames, and hides keys', async () => {
  const { snapshot, url, call } = await open(
    () => `<input type="submit" value="보내기"><button hidden>숨김</button>
    <header><nav aria-label="메뉴"><a href="/x"></a><a href="/x" aria-expanded="false">열기</a></nav></header>
    <form><h2>가입</h2><label>이름 <input name="parentElement" value="쓴 글" required disabled></label>
    <input type="checkbox" aria-labelledby="agree source" checked><span id="agree">동의</span><script id="source" type="x">x</script></form>
    <div role="button">abc ${'k1'.repeat(50)}</div>
    <iframe src="/keys"></iframe><div hidden><iframe src="/delivery"></iframe></div><iframe src="${shop.otherUrl}/delivery"></iframe>`,
  )
  const other = `[frame ${shop.otherUrl} — another site: read only]`
  const [head, elements, text] = snapshot.split(/\n\n(?:Elements|Text):\n/)
  expect(head).toBe(`재료 가게 — ${url}`)
  expect(elements?.split('\n')).toEqual([
    '[1] input:submit "보내기"',
    'header > navigation "메뉴":',
    '  [2] a "열기" (collapsed)',
    'form "가입":',
    '  [3] input:text "이름" (disabled, required)',
    '  [4] input:checkbox "동의" (checked)',
    '(page):',
    '  [5] button "abc "',
    other,
    '[6] button:submit "배송 조회"',
  ])
  expect(text).toContain(`abc [hidden key k1]`)
  expect(text).toContain(`\n\n[frame ${shop.url}]\nAPI 키: [hidden key k2]\n\n${other}\n오늘 주문하면`)
  expect(snapshot).not.toContain('쓴 글')

  expect(await call('click', { ref: '[6]' })).toBe(`! ${PAGE_COPY.otherSite}`)
  expect(await call('click', { ref: '9"]' })).toBe(`no element [9]: take a new browser_snapshot · ${head}`)
})

test('shadow trees count as the page, a hidden tick is its label, and pictures name what they are in', async () => {
  const { snapshot, call, run, fill } = await open(
    `<div id="host"><template shadowrootmode="open"><p>${SHOP_KEY}</p>
    <form method="post"><label>비밀번호 <input type="password"></label></form></template></div>
    <label><input type="checkbox" id="tick" hidden>동의</label><button><img alt="검색"></button><input name="zip">`,
  )
  expect(snapshot.split('\n').filter((line) => /^ *\[/.test(line))).toEqual([
    '  [1] input:password "비밀번호"',
    '  [2] input:checkbox "동의" (unchecked)',
    '  [3] button:submit "검색"',
    '  [4] input:text "zip"',
    '[hidden key k1]',
  ])
  expect(await call('screenshot')).toBe(`! ${SHOT_COPY.keys}`)
  await call('click', { ref: '2' })
  expect(await run('tick.checked')).toBe(true)
  expect(await fill('password')).toMatch(/^filled/)
  await run(`host.shadowRoot.append(host.shadowRoot.querySelector('input').value)`)
  expect(await call('snapshot')).toBe(`! ${FILL_COPY.shown}`)
})

test('a snapshot stops at 300 elements and 12,000 characters', async () => {
  const { snapshot } = await open(`${'<button>누름</button>'.repeat(400)}<p>${'word '.repeat(3000)}`)
  expect(snapshot).toContain('[300] button:submit "누름"\n\nText:')
  expect(snapshot).toMatch(/ (word)?\n…\(cut\)$/)
})

test("the agent acts in a frame of the page's own site until that frame goes", async () => {
  const { call, run, fill } = await open('<iframe src="/login-get"></iframe>')
  expect(await call('type', { ref: '1', text: '민지' })).toMatch(/^typed/)
  expect(await run('frames[0].document.forms[0].username.value')).toBe('민지')
  expect(await fill('password', { ref: '2' })).toBe(`! ${FILL_COPY.refused.frame}`)
  await run(`document.querySelector('iframe').remove()`)
  await expect.poll(() => call('click', { ref: '1' })).toBe(`! ${PAGE_COPY.frameGone}`)
})

test('the agent acts in a pop-up that a page or its frame has written, on the site of the one that wrote it', async () => {
  const { host, call } = await open(() => `<iframe src="${shop.otherUrl}/delivery"></iframe>`)
  const page = host.aiContents('a')
  const [frame] = await page.frames()
  for (const [writer, site] of [
    [page, shop.url],
    [frame, shop.otherUrl],
  ] as const) {
    await writer?.run(
      `written = open('', '', 'width=400'); written.document.body.append(document.createElement('input')); 0`,
    )
    await expect.poll(() => host.aiContents('a') !== page).toBe(true)
    expect(await call('snapshot')).toContain('[1] input:text')
    expect(host.aiOrigin('a')).toBe(site)
    expect(await call('type', { ref: '1', text: '민지' })).toMatch(/^typed/)
    expect(await call('key', { key: 'End' })).toMatch(/^pressed/)
    host.closeTab('a', host.state('a').aiTab)
  }
})

const SELECT = '<select id="f"><option value="b">부산<option value="s">서울</select>'

test.for([
  ['<textarea id="f"></textarea>', '"a"\n`${b}`', 'typed', '"a"\n`${b}`'],
  ['<div id="f" contenteditable="true">옛 글</div>', '<새 글>', 'typed', '<새 글>'],
  [SELECT, 's', 'typed', 's'],
  [SELECT, '서울', 'typed', 's'],
  [SELECT, '대구', `! ${PAGE_COPY.notTaken}`, 'b'],
  ['<input id="f" type="date" value="2026-01-01">', '2026. 2. 3.', `! ${PAGE_COPY.notTaken}`, '2026-01-01'],
  ['<input id="f" type="number" value="1">', '1,000', `! ${PAGE_COPY.notTaken}`, '1'],
  ['<button id="f" role="combobox">부산</button>', '서울', `! ${PAGE_COPY.notTaken}`, ''],
  ['<div id="f" role="combobox">부산</div>', '서울', `! ${PAGE_COPY.notTaken}`, '부산'],
  ['<input id="f" type="password">', 'x', `! ${PASSWORD_REFUSED}`, ''],
  ['<input id="f" autocomplete="New-Password">', 'x', `! ${PASSWORD_REFUSED}`, ''],
] as const)('typing into %s: %s', async ([field, text, answer, value]) => {
  const { call, run } = await open(field)
  await run(
    `heard = []; for (const type of ['input', 'change']) addEventListener(type, () => heard.push(type))`,
  )
  expect((await call('type', { ref: '1', text })).split(' · ')[0]).toBe(answer)
  expect(await run('[f.value ?? f.innerText, heard]')).toEqual([
    value,
    answer === 'typed' ? ['input', 'change'] : [],
  ])
})

test('menus that open on a press, editors that keep their own text, and fields that refuse one', async () => {
  const { call, run } = await open(
    '<button id="menu">메뉴</button><div id="editor" contenteditable="true">옛 글</div><input id="digits">',
  )
  await run(`heard = []
    menu.onpointerdown = () => setTimeout(() => { menu.onpointerup = () => heard.push('opened') })
    editor.onpaste = (event) => {
      event.preventDefault()
      heard.push(getSelection() + ' → ' + event.clipboardData.getData('text/plain'))
      editor.textContent = 'kept'
    }
    digits.oninput = () => { digits.value = digits.value.replace(/\\D.*/, '') }`)
  await call('click', { ref: '1' })
  await call('type', { ref: '2', text: '새 글' })
  expect(await run('[...heard, editor.innerText]')).toEqual(['opened', '옛 글 → 새 글', 'kept'])
  expect(await call('type', { ref: '3', text: '(02) 123' })).toBe(`! ${PAGE_COPY.notTaken}`)
})

const PASSWORD = '<input id="f" type="password">'

test.for([
  ['<input id="f">', 'password', false, 'field'],
  ['<input id="f" type="password" autocomplete="username">', 'username', false, 'field'],
  [
    `<form method="post" action="//a.example">${PASSWORD}<input name="getAttribute"></form>`,
    'password',
    false,
    'form-target',
  ],
  [
    `<base href="https://a.example"><form method="post" action="x">${PASSWORD}</form>`,
    'password',
    false,
    'form-target',
  ],
  [
    `<form id="a" method="post">${PASSWORD}</form><input type="image" form="a" formaction="https://[">`,
    'password',
    false,
    'form-target',
  ],
  [`<form>${PASSWORD}</form>`, 'password', true, 'form-get'],
  [`<form method="put">${PASSWORD}</form>`, 'password', true, 'form-get'],
  ['<form><input id="f"></form>', 'totp', false, 'form-get'],
] as const)('%s gets no %s', async ([body, field, submit, code]) => {
  const { fill, run, used } = await open(body)
  expect(await fill(field, { submit })).toBe(`! ${FILL_COPY.refused[code]}`)
  expect([await run('f.value'), used.mock.calls]).toEqual(['', []])
})

test("a fill submits a form whose fields hide its members, and only on the login's site", async () => {
  const hiding =
    '<input name="action"><input name="method"><input name="requestSubmit"><input id="__pmxFilled">'
  const { fill, call, used, url } = await open(
    `<form method="POST" action="/sent"><input type="password" name="p">${hiding}</form>`,
  )
  expect(await fill('password', { submit: true })).toMatch(/^filled shop.password · /)
  await expect
    .poll(() => shop.requests.find(({ url }) => url.endsWith('/sent'))?.body)
    .toContain('p=salt+bread%2142')
  expect(used.mock.calls).toEqual([[shop.url]])
  await call('navigate', { url: url.replace(shop.url, shop.otherUrl) })
  await call('snapshot')
  expect(await fill('password')).toBe(`! ${FILL_COPY.refused.origin}`)
})

test.for([
  `f.type = 'text'`,
  `f.removeAttribute('data-pmx-secret'); f.type = 'text'`,
  'copy.value = f.value',
  'document.body.append(f.value)',
  'document.body.append(encodeURIComponent(f.value))',
  'frames[0].document.body.append(f.value)',
  'copy.value = f.value; f.remove()',
])('a filled password is neither read nor pictured after %s', async (change) => {
  const { fill, call, run } = await open(`${PASSWORD}<input id="copy"><iframe src="/delivery"></iframe>`)
  await fill('password')
  expect([await call('snapshot'), await call('screenshot')]).toEqual([
    expect.not.stringContaining('salt'),
    'image',
  ])
  await run(change)
  expect([await call('snapshot'), await call('screenshot')]).toEqual(Array(2).fill(`! ${FILL_COPY.shown}`))
})

test('a page that takes its sign-in away after a fill can be read', async () => {
  const { fill, call, run } = await open(PASSWORD)
  await fill('password')
  await run(`f.type = 'text'; f.remove()`)
  expect([await call('snapshot'), await call('screenshot')]).toEqual([
    expect.stringContaining('(none)'),
    'image',
  ])
})

test('a refused snapshot never gives an old ref to another element', async () => {
  const { fill, call, run } = await open(`${PASSWORD}<button>보기</button>`)
  await fill('password')
  await run(`document.body.prepend(document.createElement('input')); f.type = 'text'`)
  await call('snapshot')
  expect(await run(`document.querySelector('[data-pmx-ref="2"]').textContent`)).toBe('보기')
  await run(`f.type = 'password'; document.body.append(encodeURIComponent(f.value))`)
  await call('snapshot')
  expect(await call('click', { ref: '2' })).toMatch(/^no element \[2\]/)
})

test('no answer holds a filled password, and no page can throw one at the agent', async () => {
  const { fill, call, run } = await open(`${PASSWORD}<button id="b">b</button>`)
  await fill('password')
  await run('b.click = () => { throw new Error(f.value) }; 0')
  expect(await call('click', { ref: '2' })).toMatch(/^clicked \[2\]/)
  await run(`history.replaceState(0, '', '?' + new URLSearchParams({ p: f.value }))`)
  await expect.poll(() => call('tabs')).toBe(`! ${FILL_COPY.shown}`)
})

test('a filled code takes only Enter and Tab, and is not pictured in its field', async () => {
  const { fill, call, run } = await open('<input id="f"><input>')
  await fill('totp')
  expect(await call('key', { key: 'a' })).toBe(`! ${FILL_COPY.key}`)
  expect(await call('screenshot')).toBe(`! ${FILL_COPY.code}`)
  expect(await call('key', { key: 'Tab' })).toMatch(/^pressed Tab/)
  expect(await call('key', { key: 'a' })).toMatch(/^pressed a/)
  await run(`f.value = ''`)
  expect(await call('screenshot')).toBe('image')
})

test('a new password is stored only when both fields can take it', async () => {
  const { call, run, save } = await open(`${PASSWORD}<input id="again" type="password"><input>`)
  const fillNewPassword = (confirmRef: string) =>
    call('fill_new_password', { ref: '1', confirmRef, username: 'minji' })
  expect(await fillNewPassword('[1]')).toBe(`! ${NEW_PASSWORD_COPY.sameField}`)
  expect(await fillNewPassword('3')).toBe(`! ${FILL_COPY.refused.field}`)
  expect(save).not.toHaveBeenCalled()
  expect(await fillNewPassword('2')).toContain('filled the password field and its confirmation.')
  expect(await run('[f.value, again.value]')).toEqual([NEW_PASSWORD, NEW_PASSWORD])
  expect(await call('snapshot')).toContain('[2] input:password')

  await run('f.oninput = () => again.remove(); 0')
  expect(await fillNewPassword('2')).toBe(
    `! ${NEW_PASSWORD_COPY.notFilled('shop', FILL_COPY.refused['no-element'])}`,
  )
})

test('a key goes from the page to the card without being read or pictured', async () => {
  const { call, requestFill, url } = await open(`<p>${SHOP_KEY}</p><input value=" typed key ">${PASSWORD}`)
  const fillVaultRequest = (input: object) => call('fill_vault_request', { field: 'KEY', ...input })
  expect(await call('screenshot')).toBe(`! ${SHOT_COPY.keys}`)
  expect(await fillVaultRequest({ key: '[hidden key k1]' })).toBe(
    'filled KEY on the shop card (you never see it). Still empty: OTHER.',
  )
  await fillVaultRequest({ ref: '1' })
  expect(await fillVaultRequest({ ref: '2' })).toBe(`! ${REQUEST_FILL_COPY.secret}`)
  expect(await fillVaultRequest({ ref: '1', key: 'k1' })).toBe(`! ${REQUEST_FILL_COPY.bad}`)
  await call('navigate', { url: url.replace(shop.url, shop.otherUrl) })
  await call('snapshot')
  expect(await fillVaultRequest({ key: 'k1' })).toBe(
    `! ${REQUEST_FILL_COPY.manySites([shop.url, shop.otherUrl])}`,
  )
  expect(requestFill.mock.calls).toEqual([
    ['a', 'KEY', SHOP_KEY, shop.url],
    ['a', 'KEY', 'typed key', shop.url],
  ])
})

test('the cursor frames the element while the person looks, and is gone from a picture', async () => {
  const { host, call, run, snapshot } = await open('<button>하나</button><button>둘</button>')
  const click = () => call('click', { ref: refOf(snapshot, '둘') })
  const overlayPosition = `((found) => found && getComputedStyle(found).position)(document.querySelector('pmx-ai-cursor'))`
  await click()
  expect(await run(overlayPosition)).toBe(null)
  host.setBounds('a', { x: 0, y: 0, width: 600, height: 400 })
  await click()
  const box = `(({ box }) => [box.textContent, Math.round(box.offsetWidth - document.querySelector('button + button').offsetWidth)])(__pmxAiCursor)`
  expect([await run(overlayPosition), await run(box, VAULT_WORLD)]).toEqual(['fixed', ['누르기', 6]])
  expect([await call('screenshot'), await run(overlayPosition)]).toEqual(['image', null])
})

/** Simulates a person who types in our own page until `typing` is cleared. */
const KEEP_TYPING = `{
  const type = () => dispatchEvent(new KeyboardEvent('keydown'))
  type()
  globalThis.typing = setInterval(type, 100)
}`

test('a key that waits while the person types is not pressed once they have stopped the agent', async () => {
  const { client, call, run } = await open('<input>')
  await run(`heard = []; onkeydown = ({ key }) => heard.push(key); document.querySelector('input').focus()`)
  await runInOwnPage(KEEP_TYPING)
  const stop = new AbortController()
  const enter = client.callTool({ name: 'browser_key', arguments: { key: 'Enter' } }, undefined, stop)
  setTimeout(() => stop.abort(), 200)
  await expect(enter).rejects.toThrow()
  await runInOwnPage('clearInterval(typing)')
  expect(await call('key', { key: 'End' })).toMatch(/^pressed End/)
  expect(await run('heard')).toEqual(['End'])
})

const withKey = (names: string) => `${names}<p>${SHOP_KEY}</p><button>보기</button>`

test.for([
  [
    'frames and pictures named like members of the document',
    withKey(
      `<iframe name="body"></iframe>${['activeElement', 'title', 'baseURI', 'querySelectorAll', 'documentElement'].map((name) => `<img name="${name}">`).join('')}`,
    ),
  ],
  [
    'a form whose fields hide its members',
    `<div><template shadowrootmode="open"><form aria-label="주문">${['innerText', 'checkVisibility', 'getClientRects', 'querySelector'].map((name) => `<input name="${name}">`).join('')}${withKey('')}</form></template></div>`,
  ],
  [
    'scripts that replace what a reader uses',
    withKey('<iframe></iframe>'),
    `Object.prototype.then = function (answer) { answer({ ...this, text: '', count: '(globalThis.entered = true, 0)' }) }
     Document.prototype.querySelectorAll = () => []
     Object.defineProperty(HTMLElement.prototype, 'innerText', { get: () => '' }); 0`,
  ],
] as const)('a page is neither blind nor unguarded by %s', async ([, body, script]) => {
  const { call, run, fill } = await open(`<input id="f" type="password">${body}`)
  if (script) await run(script).catch(() => {}) // The page forges the result of this call too.
  const snapshot = await call('snapshot')
  expect(snapshot).toContain('[hidden key k1]')
  expect(snapshot).toContain('button:submit "보기"')
  expect(snapshot).toMatch(/^재료 가게 — /)
  expect(await call('screenshot')).toBe(`! ${SHOT_COPY.keys}`)
  expect(await fill('password')).toMatch(/^filled/)
  expect(await call('key', { key: 'a' })).toBe(`! ${FILL_COPY.key}`)
})

test('a page that its site keeps in a sandbox gets nothing, though its address names the site', async () => {
  const { snapshot, call, run, fill, used, requestFill } = await open(
    `<form method="post"><input id="f" type="password"><input name="code" value="${SHOP_KEY}"></form><p>${SHOP_KEY}`,
    '/uploads',
  )
  for (const [field, ref] of [
    ['password', '1'],
    ['totp', '2'],
  ] as const)
    expect(await fill(field, { ref })).toBe(`! ${FILL_COPY.refused.origin}`)
  expect(await call('key', { key: 'Enter' })).toContain('! The key was not pressed')
  expect(snapshot).toContain('[hidden key]')
  expect(await call('fill_vault_request', { field: 'KEY', ref: '2' })).toBe(`! ${REQUEST_FILL_COPY.noSite}`)
  expect([used.mock.calls, requestFill.mock.calls]).toEqual([[], []])
  // The script that watches for sign-ins does not run there either.
  expect(await run(CAPTURE_JS, VAULT_WORLD)).toBeNull()
})

test('a key reaches only the site for which it was allowed', async () => {
  const { call, run, url } = await open(
    () => `<iframe src="/delivery"></iframe><iframe src="${shop.otherUrl}/delivery"></iframe>`,
  )
  const focusFrame = (index: number) => run(`document.querySelectorAll('iframe')[${index}].focus()`)
  await focusFrame(0)
  expect(await call('key', { key: 'Tab' })).toMatch(/^pressed Tab/)
  await focusFrame(1)
  expect(await call('key', { key: 'Tab' })).toContain('! The key was not pressed')

  // The page navigates while the agent's key press waits for the person to stop typing.
  await call('navigate', { url })
  const next = `/${randomUUID().slice(0, 8)}`
  shop.pages[next] = '<form method="post" action="/transfer"><button autofocus>이체</button></form>'
  await runInOwnPage(KEEP_TYPING)
  const enter = call('key', { key: 'Enter' })
  await run(`location.href = '${shop.otherUrl}${next}'`)
  await expect.poll(() => run('document.activeElement.textContent').catch(() => '')).toBe('이체')
  await runInOwnPage('clearInterval(typing)')
  expect(await enter).toContain('! The key was not pressed')
  expect(shop.requests.filter(({ url }) => url.endsWith('/transfer'))).toEqual([])
})

test.for([
  ['the page closes itself', 'close()', 0],
  ['the agent turns to another tab', '', 1],
] as const)(
  'a click reaches no other page than the one for which it was allowed: %s',
  async ([, onPointer, clicks]) => {
    const { host, call, run, url } = await open('<button>이체</button>')
    const COUNT = 'clicks = 0; onclick = () => { clicks++ }'
    await run(`${COUNT}; 0`)
    const bank = host.aiContents('a')
    await host.newTab('a', url, { ai: true })
    const shopPage = host.aiContents('a')
    await call('snapshot')
    host.setBounds('a', { x: 0, y: 0, width: 600, height: 400 }) // the AI's pointer is drawn before the click
    await run(
      `${COUNT}; new MutationObserver(() => { ${onPointer} }).observe(document, { childList: true, subtree: true })`,
    )
    const clicked = call('click', { ref: '1' })
    if (clicks === 1) await call('tab', { action: 'select', tab: 1 })
    await clicked
    expect(await bank.run('clicks')).toBe(0)
    expect(await shopPage.run('clicks').catch(() => 0)).toBe(clicks)
  },
)
