// The real agent programs use a shop in the embedded browser of the started application, while the person watches.
import { testWith } from '@pelmoria/engine/testing/test-with'
import { browserCall, SHOP_LOGIN } from '@pelmoria/stand-ins/shop'
import { expect } from 'vitest'
import { FILL_COPY, PAGE_COPY, SHOT_EMPTY } from '../src/main/browser/tools/texts'
import { startShopVisit } from './support/shop-visit'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

const open = (url: string) => browserCall('navigate', { url })
const snapshot = browserCall('snapshot')
const screenshot = browserCall('screenshot')
const click = (ref: string) => browserCall('click', { ref })
/**
 * The agent names a secret and one of its fields and does not hold the value. With `submit` the
 * form is sent right after it is filled.
 */
const fill = (ref: string, field: string, submit = false) =>
  browserCall('fill_secret', { ref, secret: 'shop', field, submit })

// `fillCards` counts the confirmations in the chat beyond the first one, which is for opening the
// shop. With `codex` each of the two fills asks again, which makes 3 cards; with `claude` there is
// 1.
test.for([
  { provider: 'claude', fillCards: 0 },
  { provider: 'codex', fillCards: 2 },
] as const)(
  '$provider signs in from the vault, orders and takes a picture',
  async ({ provider, fillCards }) => {
    const { application, page, screen, shop, model, cards, work, tab } = await startShopVisit(provider)

    // The answers come back in the order of the calls, and the checks below use their positions.
    // Number 1 is the first snapshot, 6 and 7 are the snapshot and the screenshot between the two
    // clicks that show and hide the password, and 10 is the snapshot after signing in.
    const signIn = await work(
      ...[open(shop.url), snapshot, fill('아이디', 'username'), fill('비밀번호', 'password'), snapshot],
      ...[click('비밀번호 보기'), snapshot, screenshot, click('비밀번호 보기'), click('로그인'), snapshot],
      browserCall('type', { ref: '재료', text: '버터' }),
    )
    expect(signIn[1], application.output).toContain(`[frame ${shop.otherUrl} — another site: read only]`)
    // While the password is readable on the page, both ways of looking at it are refused. They
    // work again once it is hidden.
    for (const refused of signIn.slice(6, 8)) expect(refused).toContain(FILL_COPY.shown)
    expect(signIn[10]).toContain('minji 님, 어서 오세요.')
    expect(cards[0]).toContain(`${shop.url}에서 열기할까요?`)
    expect(cards).toHaveLength(1 + fillCards)
    // Wait until this banner disappears, since the page then moves up.
    await page.getByText('AI가 이 브라우저를 쓰고 있어요').waitFor({ state: 'detached' })

    // The person has seen the AI's cursor, and now types into the same form.
    const { run, click: clickAsPerson } = await tab()
    expect(await run(`document.querySelector('pmx-ai-cursor') !== null`)).toBe(true)
    await clickAsPerson('[name=note]')
    // The keys go to the virtual screen and land wherever the focus is. The tab must have it
    // first, or the first letters would be lost or go to the chat.
    await expect.poll(() => run('document.hasFocus() && document.activeElement.name')).toBe('note')
    screen.type('early')
    await expect.poll(() => run('document.activeElement.value')).toBe('early')

    // The agent's click waits for the person to confirm the order. Both have to run side by side,
    // since waiting for the agent first would never get to the confirmation.
    const [order] = await Promise.all([
      work(snapshot, click('주문하기'), snapshot, screenshot),
      page.getByRole('alertdialog').getByRole('button', { name: '확인' }).click(),
    ])
    expect(order[2]).toContain('주문을 받았어요.')
    // The note typed by the person is sent along with the item from the agent, so neither has
    // disturbed the other's part of the form.
    expect(shop.requests.find(({ url }) => url.endsWith('/order'))?.body).toBe(
      'item=butter&count=1&note=early',
    )
    // The order was confirmed in a dialog, so the number of cards in the chat has not changed.
    expect(cards).toHaveLength(1 + fillCards)

    const sentToModels = JSON.stringify([model.requests, model.codexRequests])
    expect(sentToModels).toContain('iVBORw0KGgo') // The first bytes of a PNG in base64.
    expect(sentToModels + (await page.content()) + application.output).not.toContain(SHOP_LOGIN.password)
  },
)

test('a password leaves for no other site and in no address, and a key never lands in the chat box', async () => {
  const { page, shop, messageBox, work } = await startShopVisit('claude')
  const fills = await work(
    ...[open(`${shop.url}/login-elsewhere`), snapshot, fill('비밀번호', 'password', true)],
    ...[open(`${shop.url}/login-get`), snapshot, fill('비밀번호', 'password', true)],
  )
  // Positions 2 and 5 are the two fills. One form would send the password to another site, the
  // other would put it into the address.
  expect([fills[2], fills[5]], fills.join('\n')).toEqual([
    FILL_COPY.refused['form-target'],
    FILL_COPY.refused['form-get'],
  ])
  const collected = () => shop.requests.filter(({ url }) => url.includes('/collect')).map(({ url }) => url)
  // Both fills asked for `submit`, so this shows that the refusal came before anything was sent.
  expect(collected()).toEqual([])

  // Once with the agent's tab visible, and once behind another tab.
  for (const text of ['seen', 'behind']) {
    if (text === 'behind') await page.getByRole('button', { name: '새 탭' }).click()
    await messageBox.click()
    await messageBox.fill('쓰다 만 글')
    // The agent types one letter too many, deletes it and submits with Enter: `seenx` becomes
    // `seen` in the address. If these keys went to the chat box, Backspace would shorten the
    // person's draft and Enter would send it.
    const keys = ['Backspace', 'Enter'].map((key) => browserCall('key', { key }))
    await work(
      open(`${shop.url}/login-get`),
      snapshot,
      browserCall('type', { ref: '아이디', text: `${text}x` }),
      ...keys,
    )
    await expect.poll(collected).toContain(`${shop.url}/collect?username=${text}&password=`)
    // The exclamation mark is typed without a click, so the focus must have stayed in the chat box
    // while the agent worked.
    await page.keyboard.type('!')
    expect(await messageBox.inputValue()).toBe('쓰다 만 글!')
    // The screenshot must show something even in the second round, when the agent's tab is behind
    // another one.
    expect((await work(screenshot))[0]).not.toBe(SHOT_EMPTY)
  }
})

test('the turn goes on after a page that never loads, and after a crash of the tab', async () => {
  const { shop, work, tab } = await startShopVisit('claude')
  const slow = await work(open(`${shop.url}/never`), open(shop.url), snapshot)
  // Opening a page that never loads still ends with an answer, so the agent's later calls get
  // their turn.
  expect(slow[0]).toMatch(/^Opened /)
  expect(slow[2]).toContain('"로그인"')

  // The page crashes while the agent's click still blocks it.
  const { run, crash } = await tab()
  // The request is synchronous, as its third argument is false. It blocks the page's script inside
  // the click handler for as long as the server holds back its answer.
  await run(`document.querySelector('[aria-pressed]').onclick = () => {
    const request = new XMLHttpRequest()
    request.open('GET', '/never?stuck', false)
    request.send()
  }`)
  // The work is not awaited here, because the tab has to crash in the middle of it. Once the shop
  // sees the request, the page is known to be blocked, and that is the moment for the crash.
  const working = work(snapshot, click('비밀번호 보기'), snapshot, open(shop.url), snapshot)
  await expect.poll(() => shop.requests.at(-1)?.url, { timeout: 30_000 }).toContain('stuck')
  await crash()
  const crashed = await working
  // The click must be reported neither as done nor as a page that did not answer, since the tab
  // was gone. The snapshot after it finds a blank page, and opening the shop again brings back a
  // working one.
  expect(crashed[1]).not.toMatch(/clicked|did not answer/)
  expect(crashed[2]).toBe(PAGE_COPY.blank)
  expect(crashed[4]).toContain('"로그인"')
})
