// The picker on real pages, with real presses.
import { expect, test, vi } from 'vitest'
import { ElementPicks, readPick } from '../src/main/browser/element-pick'
import { fillJs, VAULT_WORLD } from '../src/main/browser/page-scripts'
import { FilledSecrets } from '../src/main/browser/tools/filled-secrets'
import { drivenSites, SITE } from './support/driven-site'

const openSite = drivenSites()

const open = async (markup: string) => {
  const site = await openSite(markup)
  const filled = new FilledSecrets()
  const picks = new ElementPicks(filled)
  const begin = async () => {
    const answer = picks.pick('a', site.handle)
    await vi.waitUntil(() => site.handle.run(`document.querySelector('pmx-pick') !== null`), 10_000)
    return { answer }
  }
  const pick = async (selector: string) => {
    const { answer } = await begin()
    await site.page.click(selector, { position: { x: 3, y: 3 }, force: true })
    return answer
  }
  return { ...site, filled, picks, begin, pick }
}

test('a link is picked instead of followed, and the page is as it was', async () => {
  const { page, pick } = await open(`<title>가게</title><main id="1 a"><p id="twice"></p>
    <p id="twice"><a href="/next" onclick="document.title = 'hit'">  버터\n 사기</a></p></main><button disabled>끝</button>`)
  const before = await page.content()
  expect(await pick('a')).toEqual({
    url: `${SITE}/`,
    title: '가게',
    tag: 'a',
    selector: '#\\31 \\ a > p:nth-of-type(2) > a',
    text: '버터 사기',
    html: expect.stringMatching(/^<a href="\/next".*사기<\/a>$/s),
    image: { mediaType: 'image/png', data: expect.stringMatching(/^iVBOR/) },
  })
  expect(await pick('button')).toMatchObject({ selector: 'body > button', text: '끝' })
  expect(await page.content()).toBe(before)
  await page.click('a')
  await page.waitForURL(`${SITE}/next`)
})

test('only what is in sight is pictured, and long markup is cut', async () => {
  const style = 'position:fixed;left:10.5px;top:20px;width:5000px;height:30.2px'
  const { pick, captures } = await open(`<div style="${style}">${'가'.repeat(3000)}</div>`)
  const picked = await pick('div')
  expect([picked?.text.length, picked?.html.length, picked?.html.at(-1)]).toEqual([300, 3001, '…'])
  expect(captures).toEqual([{ clip: { x: 10, y: 20, width: 1270, height: 31 }, longestSide: 1568 }])
})

test('Escape, a cancel and a second pick each end a pick with nothing', async () => {
  const { page, picks, begin } = await open('<p>글</p>')
  for (const end of [() => page.keyboard.press('Escape'), () => picks.cancel('a'), begin]) {
    const { answer } = await begin()
    await page.evaluate('document.querySelector("p").click()') // not the person
    await end()
    expect(await answer).toBeNull()
  }
})

test('a password is in no pick: not as a value, not in markup, not where the page shows it', async () => {
  const password = 'salt & "bread"'
  const { page, handle, filled, pick } = await open(`<form style="padding:20px" method="post">
    <input id="own" type="password" value="typed by hand" title="암호"><input id="plain" value="minji">
    <input id="vault" type="password" data-pmx-ref="1" oninput="setAttribute('value', value)"></form><p>.</p>`)
  await handle.run(fillJs('1', password, 'password', [SITE], false), { world: VAULT_WORLD })
  filled.add('a', 'password', password)

  expect(await pick('#own')).toMatchObject({
    text: '암호',
    html: '<input id="own" type="password" title="암호">',
  })
  expect(await pick('#plain')).toMatchObject({ text: 'minji' })
  const form = await pick('form')
  expect(form?.html).toContain('value="minji"')
  expect(form?.html).not.toMatch(/salt|typed/)
  expect(form?.image).not.toBeNull()

  await page.evaluate('vault.type = "text"')
  expect(await pick('#vault')).toMatchObject({
    text: '',
    html: expect.not.stringContaining('salt'),
    image: null,
  })
  await page.evaluate('document.querySelector("p").textContent = vault.value')
  expect(await pick('p')).toMatchObject({ selector: 'body > p', text: '', html: '', image: null })
})

test('what a page answers in place of the picker is checked', () => {
  expect([null, 'text', { url: 'u' }, { url: 1, tag: 'a' }].map(readPick)).toEqual([null, null, null, null])
  const picked = readPick({
    url: 'u',
    tag: 'a'.repeat(99),
    text: {},
    rect: { x: 0, y: 0, width: '1', height: 1 },
  })
  expect(picked).toMatchObject({ tag: 'a'.repeat(40), text: '', rect: null })
})
