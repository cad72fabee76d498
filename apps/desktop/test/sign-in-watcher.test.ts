// The watcher for sign-ins on real pages, with real keys and presses.
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { fillJs, VAULT_WORLD } from '../src/main/browser/page-scripts'
import { CAPTURE_JS, FORM_AGAIN_JS } from '../src/main/browser/page-scripts/capture'
import { drivenSites, SITE } from './support/driven-site'

const openSite = drivenSites()

const FIELDS =
  '<input name="shop" value="7"><input id="me"><input id="pw" name="pw" type="password" data-pmx-ref="1">'
const form = (onSubmit = '', fields = FIELDS) =>
  `<form id="f" method="post" action="/in" onsubmit="${onSubmit}">${fields}<button>go</button></form>`
/** A page that stops the form's submission, requests `url` instead, and then runs `then`. */
const formWithRequest = (url: string, then: string) =>
  form(
    `event.preventDefault(); fetch('${url}').then((answer) => answer.text()).then(() => setTimeout(() => { ${then} }, 50))`,
  )

const watch = async (markup: string) => {
  const { page, handle } = await openSite(markup)
  const inWorld = (code: string) => handle.run(code, { world: VAULT_WORLD })
  const report = inWorld(CAPTURE_JS).catch(() => null) // The document was left before it reported anything.
  await vi.waitUntil(() => inWorld('globalThis.__pmxCaptureOn'), 10_000)
  return { page, inWorld, report }
}

/** Waits for the next page, since a page that is closed during a navigation never finishes closing. */
const nextPage = (page: Page) => page.getByText('next').waitFor()

const typeLogin = async (page: Page) => {
  await page.type('#me', ' minji ')
  await page.type('#pw', 'salt')
}

test.each([
  ['a form that posts', form(), 'submit'],
  [
    'a form that the page stops and sends itself',
    form('event.preventDefault(); setTimeout(() => f.submit(), 50)'),
    'submit',
  ],
  ['a request, after which the page goes on', formWithRequest('/api', `location.href = '/home'`), 'submit'],
  ['a request, after which the form goes', formWithRequest('https://api.shop.example/', 'f.remove()'), 'spa'],
  ['a form in a shadow tree', `<div><template shadowrootmode="open">${form()}</template></div>`, 'submit'],
  [
    'a sign-up that asks for an address last',
    form('', `${FIELDS}<input type="email" autocomplete="email" value="me@shop.example">`),
    'submit',
  ],
  ['a password with its repetition', form('', `${FIELDS}<input id="again" type="password">`), 'submit'],
])('%s is reported', async (_case, markup, how) => {
  const { page, report } = await watch(markup)
  await typeLogin(page)
  if (markup.includes('again')) await page.type('#again', 'salt')
  await page.keyboard.press('Enter')
  expect(await report).toEqual({ origin: SITE, how, username: 'minji', password: 'salt' })
  if (how === 'submit') await nextPage(page)
})

test('a sign-in without a form is reported, while the page sees nothing of the watcher', async () => {
  const { page, inWorld, report } = await watch(`<div id="f">${FIELDS}
    <b role="button" onclick="fetch('/api').then((answer) => answer.text()).then(() => f.hidden = true)">go</b></div>`)
  expect([await inWorld(CAPTURE_JS), await inWorld(FORM_AGAIN_JS)]).toEqual(['busy', true])
  await typeLogin(page)
  expect(await page.evaluate('Object.keys(window).filter((name) => name.includes("pmx"))')).toEqual([])
  await page.click('b')
  expect(await report).toMatchObject({ how: 'spa', password: 'salt' })
  expect(await inWorld(FORM_AGAIN_JS)).toBe(false)
})

test('a link can be the button, and a password that is shown as text stays one', async () => {
  const { page, report } = await watch(`<form id="f" method="post" action="/in">${FIELDS}
    <i onclick="pw.type = 'text'">show</i><a href="#" onclick="f.submit(); return false">go</a></form>`)
  await typeLogin(page)
  await page.click('i')
  await page.click('a')
  expect(await report).toMatchObject({ how: 'submit', username: 'minji', password: 'salt' })
  await nextPage(page)
})

test.each([
  form('', '<input id="me" type="email">'),
  `<input id="me" type="email"><button onclick="location.href = '/home'">go</button>`,
])('a username alone is a first step: %s', async (markup) => {
  const { page, report } = await watch(markup)
  await page.type('#me', 'me@shop.example')
  await page.click('button')
  expect(await report).toEqual({ origin: SITE, how: 'username', username: 'me@shop.example', password: '' })
  await nextPage(page)
})

type Change = (site: Awaited<ReturnType<typeof watch>>) => Promise<unknown>
/** Leaves the page long after the watcher's next check. */
const LEAVE = `setTimeout(() => location.href = '/home', 800)`

test.each<[string, string, Change?]>([
  ['a form that only closes', form(`event.preventDefault(); f.remove(); ${LEAVE}`)],
  ['a request to another site', formWithRequest('https://tracker.example/', `f.remove(); ${LEAVE}`)],
  ['a password that the page changed', form(), ({ page }) => page.evaluate('pw.value = "other"')],
  [
    'a password that the vault filled',
    form(),
    ({ inWorld }) => inWorld(fillJs('1', 'salt', 'password', [SITE], false)),
  ],
  [
    'an old and a new password',
    form('', `${FIELDS}<input id="next" type="password">`),
    ({ page }) => page.type('#next', 'new'),
  ],
])('%s is not reported', async (_case, markup, change) => {
  const site = await watch(markup)
  await typeLogin(site.page)
  await change?.(site)
  await site.page.click('button')
  expect(await site.report).toBeNull()
  await nextPage(site.page)
})
