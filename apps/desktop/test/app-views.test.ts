// Views that come with the tools of a server. Each runs as a page of its own in the chat.
import { setTimeout } from 'node:timers/promises'
import type { AppCard, AppView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { type Answers, ApplicationPage } from './support/application-page'
import { foreignFrame, pageIn } from './support/foreign-frame'
import { conversation, message } from './support/records'

const app = new ApplicationPage()
const { button } = app

/**
 * The history answer and the expectations both use this card: its title finds the frame, its URI
 * is the one that must be read, and its input and result must arrive in the view.
 */
const card: AppCard = {
  server: 'shop',
  tool: 'basket',
  resourceUri: 'ui://shop/basket',
  title: 'shop · basket',
  input: { day: 'today' },
  result: { content: [{ type: 'text', text: 'pear' }] },
}

/** The view's side of the JSON-RPC connection to the chat. */
const TALK = `
  let asked = 0
  const tell = (message) => parent.postMessage({ jsonrpc: '2.0', ...message }, '*')
  const ask = (method, params) => new Promise((resolve) => {
    const id = ++asked
    addEventListener('message', ({ source, data }) => source === window.parent && data.id === id && resolve(data.result ?? data.error))
    tell({ id, method, params })
  })
`

/** Opens the conversation with the card. Returns the page of the card's view. */
const open = async (html: string, csp: Partial<AppView['csp']> = {}) => {
  // The four lists of the content security policy start empty and the test's own lists are spread
  // over them. A view can therefore reach an outside domain only if its test names it.
  const none = { connectDomains: [], resourceDomains: [], frameDomains: [], baseUriDomains: [] }
  const answers: Answers = {
    'zun.history': () => conversation({ messages: [message({ meta: { kind: 'app', app: card } })] }),
    'app.resource': ({ uri }) => ({ uri, html, csp: { ...none, ...csp }, prefersBorder: true }),
    'app.call': () => ({ result: { content: [{ type: 'text', text: 'put' }] } }),
  }
  // These notices replace those of the shell. Each report of the sessions in view lands in a
  // global, which the first test reads back with `evaluate('viewing')`. `onOpen` has to return a
  // function, since its result stands for ending the subscription.
  const script = `pelmoriaShell.notices = {
    viewing: ({ sessions }) => { globalThis.viewing = sessions },
    onOpen: () => () => {},
  }`
  const page = await app.open(answers, { script })
  return pageIn(foreignFrame(page, `앱 화면: ${card.title}`))
}

/**
 * This measures the frame element in the chat's page, not the document inside it, so it tells how
 * much room the chat really gave.
 */
const viewHeight = () => foreignFrame(app.page).evaluate(({ clientHeight }) => clientHeight)

test('a view shows the result, calls tools of its server and takes the room that it needs', async () => {
  // The document starts with a byte order mark before its doctype, and has to work all the same.
  // The paragraph collects every shown value as JSON without separators, so its text also records
  // the order in which the messages came. The listeners are added before `ui/initialize` is asked,
  // so that no early notification is missed.
  const view =
    await open(`\uFEFF<!DOCTYPE html><title>Basket</title><p></p><button>put</button><script>${TALK}
    const show = (value) => document.querySelector('p').append(JSON.stringify(value))
    addEventListener('message', ({ data }) => data.method?.includes('tool-') && show(data.params))
    document.querySelector('button').onclick = async () => {
      ask('ui/message', { content: [{ type: 'text', text: '배로 할게' }] }) // first: a click allows it only for a moment
      show(await ask('tools/call', { name: 'put', arguments: { fruit: 'fig' } }))
    }
    ask('ui/initialize').then(({ hostContext: { theme, toolInfo, displayMode } }) => {
      show([theme, toolInfo.tool.name, displayMode])
      tell({ method: 'ui/notifications/initialized' })
      tell({ method: 'ui/notifications/size-changed', params: { height: 200 } })
    })
  </script>`)
  // The answer to `ui/initialize` comes first, then the tool's input, then its result. Joined
  // without a gap, they also prove that none came twice.
  const shown = ['["light","basket","inline"]', '{"arguments":{"day":"today"}}', JSON.stringify(card.result)]
  await expect.poll(() => view.locator('p').textContent()).toBe(shown.join(''))
  await expect.poll(viewHeight).toBe(200)

  await view.getByRole('button').click()
  // The words of the view land in the message box as a draft, which the person can still change.
  await expect.poll(() => app.messageBox().inputValue()).toBe('배로 할게')
  // The paragraph has grown by the answer of `app.call`, so only its end is compared.
  await expect.poll(() => view.locator('p').textContent()).toMatch(/"put"}]}$/)
  const place = { sessionKey: 'zun:pc', server: 'shop' }
  expect(app.called('app.resource')).toEqual([{ ...place, uri: card.resourceUri }])
  expect(app.called('app.call')).toEqual([{ ...place, tool: 'put', arguments: { fruit: 'fig' } }])

  // The view's page is not reloaded when it grows over the whole window, chat included, and shrinks again.
  const viewing = () => app.page.evaluate('viewing')
  // While the view covers the chat, no session counts as being viewed, so the list is empty. After
  // Escape the chat is in view again and the list holds `zun`. Both are polled, because the notice
  // follows the change of the layout.
  await button('크게 보기').click()
  await expect.poll(viewHeight).toBeGreaterThan(500)
  await expect.poll(viewing).toEqual([])
  await app.page.keyboard.press('Escape')
  await button('크게 보기').waitFor()
  await expect.poll(viewing).toEqual(['zun'])
  // A reloaded page would have run its script anew, and its text would end with the card's "pear".
  // Ending with "put" shows that the page from before the click is still there, at its former 200
  // pixels.
  expect([await viewHeight(), await view.locator('p').textContent()]).toEqual([
    200,
    expect.stringMatching(/put"}]}$/),
  ])
})

test('a view reaches only the places that its server names, and is closed when it goes elsewhere', async () => {
  // The first click writes "yes" or "no" for each address, then the type of `RTCPeerConnection`.
  // It also replaces its own handler, so the second click leaves for another page.
  const view = await open(
    `<button>go</button><script>document.querySelector('button').onclick = async () => {
      const reach = (address) => fetch(address).then(() => 'yes', () => 'no')
      const answers = [await reach('https://shop.example/a'), await reach('https://other.example/b')]
      document.body.append([...answers, typeof RTCPeerConnection].join())
      document.querySelector('button').onclick = () => { location.href = 'https://shop.example/c' }
    }</script>`,
    { connectDomains: ['https://shop.example'] },
  )
  // Every https request gets an answer that any origin may read. A "no" therefore comes from the
  // view's policy, not from the network or from a missing CORS header. The route must stand before
  // the first click.
  await app.page.route(/^https:/, (route) =>
    route.fulfill({ headers: { 'access-control-allow-origin': '*' } }),
  )
  await view.getByRole('button').click()
  // `shop.example` is in `connectDomains` and `other.example` is not. The "undefined" says that
  // the view has no WebRTC constructor, which would be a way out beside `fetch`.
  await view.getByText('yes,no,undefined').waitFor()

  await view.getByRole('button').click()
  // Even an address on an allowed domain closes the view, since `connectDomains` covers requests
  // and not navigation.
  await app.page.getByText('앱 화면이 다른 페이지로 옮겨 가서 닫았어요').waitFor()
  await button('다시 불러오기').click()
  await view.getByRole('button').waitFor()
})

test('a view opens one link for a click, and neither links nor words without one', async () => {
  // `ask` resolves with the error when there is no result, and an error has a `code`. Counting the
  // answers without one gives the number of granted requests: 0 of 41 on load, 1 of 41 after a
  // click.
  const view = await open(`<button>go</button><p></p><script>${TALK}
    const tryAll = async () => {
      const answers = await Promise.all([
        ...Array.from({ length: 40 }, (_, n) => ask('ui/open-link', { url: 'https://shop.example/' + n })),
        ask('ui/message', { content: { type: 'text', text: '앱의 말' } }),
      ])
      document.querySelector('p').append('granted ' + answers.filter(({ code }) => !code).length + ';')
    }
    addEventListener('load', tryAll)
    document.querySelector('button').onclick = tryAll
  </script>`)
  const grantedText = () => view.locator('p').textContent()
  await expect.poll(grantedText).toBe('granted 0;')
  // `window.open` is replaced in the chat's page by a recorder. The closing 0 is there because
  // `evaluate` returns the value of the last expression, which would otherwise be the function
  // itself.
  await app.page.evaluate('opened = []; window.open = (address) => opened.push(address); 0')
  await view.getByRole('button').click()
  await expect.poll(grantedText).toBe('granted 0;granted 1;')
  // The first of the 40 links uses up the click, so the 39 others are refused, and so are the
  // words that were asked for last.
  expect(await app.page.evaluate('opened')).toEqual(['https://shop.example/0'])
  expect(await app.messageBox().inputValue()).toBe('')
})

test('a view gets the full screen once for a click, so that the person can leave it', async () => {
  // The paragraph gets a new entry only when the mode differs from the last one. `push` returns
  // the new length, which is truthy, so the joined list is what gets assigned. After the click the
  // view asks again every 20 ms and does not stop.
  const view = await open(`<button>grow</button><p></p><script>${TALK}
    const modes = []
    const grow = async () => {
      const { mode } = await ask('ui/request-display-mode', { mode: 'fullscreen' })
      if (mode !== modes.at(-1)) document.querySelector('p').textContent = modes.push(mode) && modes.join()
    }
    document.querySelector('button').onclick = () => setInterval(grow, 20)
    grow()
  </script>`)
  const modes = () => view.locator('p').textContent()
  await expect.poll(modes).toBe('inline')
  await view.getByRole('button').click()
  await expect.poll(modes).toBe('inline,fullscreen')
  await button('대화로 돌아가기').click()
  await expect.poll(modes).toBe('inline,fullscreen,inline')
  // Half a second leaves room for about 25 more requests. If one were granted, a fourth mode would
  // be in the list and the button to enlarge would be gone.
  await setTimeout(500)
  expect([await modes(), await button('크게 보기').count()]).toEqual(['inline,fullscreen,inline', 1])
})

test('a view cannot keep the engine or the window busy with requests for large documents', async () => {
  // The view also posts a `ready` message under the source name `pelmoria-app`, and counts the
  // render messages that it gets back. The count must stay 0.
  const view = await open(`<p></p><script>${TALK}
    let renders = 0
    addEventListener('message', ({ data }) => data.type === 'pelmoria-app:render' && renders++)
    tell({ source: 'pelmoria-app', type: 'ready' })
    Promise.all(Array.from({ length: 40 }, () => ask('resources/read', { uri: 'ui://shop/basket' }))).then((answers) =>
      document.querySelector('p').append(answers.filter(({ code }) => !code).length + ' read, ' + renders + ' rendered'))
  </script>`)
  // All 40 requests are answered, as `Promise.all` waits for them. Ten of the answers are errors.
  await view.getByText('30 read, 0 rendered').waitFor()
})
