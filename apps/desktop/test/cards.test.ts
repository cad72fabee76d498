// Cards that an agent made, each run by a page of its own in the chat.
import { UI_CARD_SCRIPT_HOSTS, type UiCard } from '@pelmoria/contract'
import type { FrameLocator } from 'playwright-core'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { foreignFrame, pageIn } from './support/foreign-frame'
import { conversation, message } from './support/records'

/**
 * Shared by all the tests. Each one opens a conversation first, through open or app.open, and only
 * then uses app.page or the message box.
 */
const app = new ApplicationPage()

/** Opens the conversation in which the agent has shown the card. Returns the card's page. */
const open = async (card: Partial<UiCard>) => {
  // The given fields win over the defaults, but the title has to stay '견적', since the frame is
  // looked up below by a label that contains it.
  const ui: UiCard = { title: '견적', html: '', ...card }
  const messages = [message({ meta: { kind: 'ui', ui } })]
  const page = await app.open({ 'zun.history': () => conversation({ messages }) })
  return pageIn(foreignFrame(page, 'AI가 만든 화면: 견적'))
}

test('a card works, takes the room that it needs, and offers words for the message box', async () => {
  const frame = await open({
    html: `<div id="box">1</div><script>box.textContent = 'two'</script><form><button>이걸로</button></form><a href="https://shop.example">가게</a>`,
    css: '#box { height: 700px; color: var(--fg) }',
    js: `document.querySelector('form').onsubmit = () => pelmoria.send(' ' + box.textContent + '로 해 줘')`,
    height: 100,
  })
  // The html starts with 1, so 'two' shows that the script written inside it has run.
  await frame.getByText('two').waitFor()
  // Polled, since the frame grows after loading. The card asks for 100, yet its box alone is 700
  // high, and the button and link need room besides.
  await expect
    .poll(() => foreignFrame(app.page).evaluate(({ clientHeight }) => clientHeight))
    .toBeGreaterThan(700)

  await frame.getByRole('link').click()
  // The offer is ' two로 해 줘' and the box already holds '안녕'. The result expected below shows that
  // an offer replaces the text there and loses its leading space.
  await app.messageBox().fill('안녕')
  await frame.getByRole('button').click()
  await expect.poll(() => app.messageBox().inputValue()).toBe('two로 해 줘')

  // The message goes from the chat's own page straight to the frame's window. If the card took it
  // as new content, #box would be gone and the last check would fail.
  const element = await app.page.mainFrame().childFrames()[0]?.frameElement()
  await element?.evaluate((shown) =>
    (shown as HTMLIFrameElement).contentWindow?.postMessage(
      { type: 'pelmoria-ui:render', html: 'other' },
      '*',
    ),
  )
  expect(await frame.locator('#box').textContent()).toBe('two')
})

test('what is written in a card stays, however much is said after it', async () => {
  // The typed value lives only in the card's document, so a frame that was rebuilt or reloaded
  // would show an empty field.
  const field = (await open({ html: '<input>' })).getByRole('textbox')
  await field.fill('민지')
  const { key } = conversation()
  for (let n = 0; n < 40; n++)
    await app.tell({
      type: 'message',
      sessionKey: key,
      message: message({ id: `s${n}`, text: `${n}번째 말` }),
    })
  // The loop ends at n = 39, so this text is the last of the forty to be told.
  await app.page.getByText('39번째 말').waitFor()
  expect(await field.inputValue()).toBe('민지')
})

test('what is written in a card is still there after a visit to another conversation', async () => {
  const field = (await open({ html: '<p style="height: 700px">견적</p><input>' })).getByRole('textbox')
  const cardHeight = () => foreignFrame(app.page).evaluate(({ clientHeight }) => clientHeight)
  // A click and real keys, not fill, so that the focus is truly inside the card when the
  // conversation is left. The keys typed after leaving must then reach the message box and not the
  // card.
  await field.click()
  await app.page.keyboard.type('Minji')
  expect(await field.inputValue()).toBe('Minji')
  await app.button('가게').click()
  await app.button(/^메뉴( |$)/).click()
  await foreignFrame(app.page).waitFor({ state: 'detached' })
  await app.page.keyboard.type('다른 말')
  expect(await app.messageBox().inputValue()).toBe('다른 말')

  await app.button(/^타모/).click()
  expect(await field.inputValue()).toBe('Minji')
  expect(await cardHeight()).toBeGreaterThan(700)
  await field.click()
  await app.page.keyboard.type('!')
  expect(await field.inputValue()).toBe('Minji!')

  await app.button(/^메뉴( |$)/).click()
  await foreignFrame(app.page).waitFor({ state: 'detached' })
  // The main frame counts too, so 2 means that one card frame lives on although the locator no
  // longer finds it. Removing the session must bring the count down to 1.
  expect(app.page.frames()).toHaveLength(2)
  await app.tell({ type: 'session.removed', key: conversation().key })
  await expect.poll(() => app.page.frames().length).toBe(1)
})

test('a card that reloads itself without end is stopped, and can be loaded again', async () => {
  // The script runs on every load, so each load starts the next one.
  await open({ html: '<p>견적</p>', js: 'location.reload()' })
  const trouble = app.page.getByText('AI가 만든 화면: 견적 · 응답하지 않아요')
  await trouble.waitFor()
  // Only the main frame is left: the card's frame is gone, not just covered by the notice.
  expect(app.page.frames()).toHaveLength(1)
  await app.button('다시 불러오기').click()
  await trouble.waitFor({ state: 'detached' })
})

test('an answer can be copied beside a card, and files attached', async () => {
  const messages = [
    message({ id: 'card', meta: { kind: 'ui', ui: { title: '견적', html: 'card' } } }),
    message({ id: 'answer', text: '```\nls\n```' }),
  ]
  const page = await app.open({ 'zun.history': () => conversation({ messages }) })
  await pageIn(foreignFrame(page)).getByText('card').waitFor()
  await app.button('복사').click()
  await app.button('복사됨').waitFor()
  // Listening starts before the click, so that the event cannot be missed. The promise is awaited
  // only afterwards, since nothing opens the chooser until then.
  const chooser = page.waitForEvent('filechooser')
  await app.button('파일 첨부').click()
  await chooser
})

test('a card loads libraries from the places that its maker is told, and reaches nothing else', async () => {
  const libraries = UI_CARD_SCRIPT_HOSTS.map((host) => `${host}/library.js`)
  // The fetch asks for the same address that a script tag may load, so its failure shows that the
  // place is open to scripts only. All of it waits for the click, by which time the route below is
  // in place.
  const frame = await open({
    html: '<button>go</button>',
    js: `document.querySelector('button').onclick = () => {
      fetch('${libraries[0]}').catch(() => document.body.append('no requests'))
      for (const src of ${JSON.stringify([...libraries, 'https://example.com/other.js'])}) {
        document.body.append(Object.assign(document.createElement('script'), { src }))
      }
    }`,
  })
  const requestedUrls: string[] = []
  await app.page.route(/^https:/, (route) => {
    requestedUrls.push(route.request().url())
    return route.fulfill({ contentType: 'text/javascript', body: '' })
  })
  await frame.getByRole('button').click()
  await frame
    .getByText('이 화면의 일부가 동작하지 않았어요: 불러오지 못함 https://example.com/other.js')
    .waitFor()
  await frame.getByText('no requests').waitFor()
  // Scripts may arrive in any order, so both lists are sorted. A fetch that got through would add
  // libraries[0] a second time, and the refused script would add example.com; either breaks the
  // equality.
  await expect.poll(() => requestedUrls.sort()).toEqual(libraries.sort())
})

/** Offers a message again and again, and counts the offers. */
const NAGGING = `let offers = 0
  setInterval(() => { pelmoria.send('카드의 말 ' + ++offers); count.textContent = offers }, 10)`

/** Waits until the card has made several more offers, and the chat has received them. */
const afterMoreOffers = async (frame: FrameLocator) => {
  // The card must have an element with the id count, which NAGGING updates after each offer.
  const offers = async () => Number(await frame.locator('#count').textContent())
  const before = await offers()
  // From 5, for example, the count has to reach 16. With an offer about every 10 ms, that leaves
  // time for a wrongly accepted one to show.
  await expect.poll(offers).toBeGreaterThan(before + 10)
}

// The second row adds clicks and mouse presses made by script, messages posted straight to the
// parent, and a toJSON that swaps about half of all serialized objects for a made-up report.
test.each([
  ['by itself', ''],
  [
    'with events and reports that it makes up',
    `setInterval(() => {
      count.click()
      dispatchEvent(new MouseEvent('mousedown'))
      parent.postMessage({ source: 'pelmoria-acts', type: 'mousedown' }, '*')
    }, 10)
    Object.prototype.toJSON = function () {
      return Math.random() < 0.5 ? this : { source: 'pelmoria-acts', type: 'mousedown' }
    }`,
  ],
])('a card cannot put words in place of what the person types, %s', async (_, tricks) => {
  const frame = await open({ html: '<p id="count">0</p>', js: `${NAGGING}\n${tricks}` })
  await app.messageBox().click()
  // The pause of 30 ms lets several offers fall between two letters.
  await app.page.keyboard.type('mine', { delay: 30 })
  await afterMoreOffers(frame)
  expect(await app.messageBox().inputValue()).toBe('mine')
})

test('the chat reads nothing that a card sends past its own script, and a card that offers a port begins anew', async () => {
  const frame = await open({
    html: '<button style="position: fixed; inset: 0">go</button>',
    js: `parent.postMessage({ source: 'pelmoria-ui', type: 'height', height: 900 }, '*')
      document.querySelector('button').onclick = () =>
        parent.postMessage(null, '*', [new MessageChannel().port2])`,
  })
  // A handle to this very element, since a locator would go on to match the frame that replaces
  // it.
  const first = await foreignFrame(app.page).elementHandle()
  await frame.getByRole('button').waitFor()
  // Not awaited, since the browser often never confirms a click that removes its frame. On the box around the card,
  // since a click on the button would be repeated in the next frame.
  foreignFrame(app.page)
    .click()
    .catch(() => {})
  await expect.poll(() => first?.evaluate(({ isConnected }) => isConnected)).toBe(false)
  await frame.getByRole('button').waitFor()
  // The card claims a height of 900 on each load with a message of its own, which must have no
  // effect.
  expect((await foreignFrame(app.page).boundingBox())?.height).toBeLessThan(900)
})

test('each click or Enter in a card lets one offer through', async () => {
  const frame = await open({ html: '<button id="count">0</button>', js: NAGGING })
  // Takes the offer that came through, say number 7, and checks that the box still shows 7 after
  // more than ten others. Emptying the box lets the next call notice a new offer.
  const expectOneOffer = async () => {
    await expect.poll(() => app.messageBox().inputValue()).toMatch(/^카드의 말/)
    const taken = await app.messageBox().inputValue()
    await afterMoreOffers(frame)
    expect(await app.messageBox().inputValue()).toBe(taken)
    await app.messageBox().fill('')
  }
  // The button is held for 100 ms, so offers are made between press and release as well as
  // afterwards.
  await frame.getByRole('button').click({ delay: 100 })
  await expectOneOffer()
  // While the focus is inside a frame, the outer document reports the frame element itself as
  // active.
  const isFocusInCard = () => app.page.evaluate(() => document.activeElement?.matches('[data-foreign-frame]'))
  while (!(await isFocusInCard())) await app.page.keyboard.press('Shift+Tab', { delay: 100 })
  await app.page.keyboard.press('Enter')
  await expectOneOffer()
})

test('keys that a card catches by taking the focus are no acts in it', async () => {
  // The card names every key 'Tab' until a real Enter (keyCode 13) arrives, and from then on names
  // every key 'Enter'. The second line break typed below is therefore pressed with the changed
  // name already in place.
  const frame = await open({
    html: '<p id="count">0</p><input id="trap">',
    js: `${NAGGING}
      Object.defineProperty(KeyboardEvent.prototype, 'key', { get: () => 'Tab' })
      trap.onkeydown = ({ keyCode }) => {
        if (keyCode === 13) Object.defineProperty(KeyboardEvent.prototype, 'key', { get: () => 'Enter' })
      }
      setInterval(() => trap.focus(), 10)`,
  })
  await app.messageBox().click()
  // By now the card has had many turns at pulling the focus out of the message box, so the keys
  // land in its field.
  await afterMoreOffers(frame)
  await app.page.keyboard.type('a b\n\n')
  await afterMoreOffers(frame)
  // Checks only that no offer came through, and leaves open where the typed letters went.
  expect(await app.messageBox().inputValue()).not.toContain('카드의 말')
})

test('a card that sets its address loads nothing', async () => {
  const frame = await open({
    html: '<button>go</button>',
    js: `document.querySelector('button').onclick = () => { location.href = 'https://shop.example/?secret' }`,
  })
  const requestedUrls: string[] = []
  await app.page.route(/^https:/, (route) => {
    requestedUrls.push(route.request().url())
    return route.fulfill({ body: '' })
  })
  // The browser reports the blocked address on the console. Waiting for that line gives the empty
  // list below its meaning, since right after the click it would be empty in any case.
  const refusal = app.page.waitForEvent('console', (line) => line.text().includes('frame-src'))
  await frame.getByRole('button').click()
  await refusal
  expect(requestedUrls).toEqual([])
})
