// Cards that an agent made, each run by a page of its own in the chat.
import { UI_CARD_SCRIPT_HOSTS, type UiCard } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { conversation, message } from './support/records'

const app = new ApplicationPage()

/** Opens the conversation in which the agent has shown the card, and gives the card's page. */
const open = async (card: Partial<UiCard>) => {
  const ui: UiCard = { title: '견적', html: '', ...card }
  const messages = [message({ meta: { kind: 'ui', ui } })]
  const page = await app.open({ 'zun.history': () => conversation({ messages }) })
  return page.getByTitle('AI가 만든 화면: 견적').contentFrame()
}

test('a card works, takes the room that it needs, and offers words for the message box', async () => {
  const frame = await open({
    html: `<div id="box">1</div><script>box.textContent = 'two'</script><button>이걸로</button><a href="https://shop.example">가게</a>`,
    css: '#box { height: 700px; color: var(--fg) }',
    js: `document.querySelector('button').onclick = () => pelmoria.send(' ' + box.textContent + '로 해 줘')`,
    height: 100,
  })
  await frame.getByText('two').waitFor()
  await expect
    .poll(() => app.page.locator('iframe').evaluate(({ clientHeight }) => clientHeight))
    .toBeGreaterThan(700)

  await frame.getByRole('link').click()
  await app.messageBox().fill('안녕')
  await frame.getByRole('button').click()
  await expect.poll(() => app.messageBox().inputValue()).toBe('two로 해 줘')

  await app.page.evaluate(() => frames[0]?.postMessage({ type: 'pelmoria-ui:render', html: 'other' }, '*'))
  expect(await frame.locator('#box').textContent()).toBe('two')
})

test('a card loads libraries from the places that its maker is told, and reaches nothing else', async () => {
  const libraries = UI_CARD_SCRIPT_HOSTS.map((host) => `${host}/library.js`)
  const frame = await open({
    html: '<button>go</button>',
    js: `document.querySelector('button').onclick = () => {
      fetch('${libraries[0]}').catch(() => document.body.append('no requests'))
      for (const src of ${JSON.stringify([...libraries, 'https://example.com/other.js'])}) {
        document.body.append(Object.assign(document.createElement('script'), { src }))
      }
    }`,
  })
  const asked: string[] = []
  await app.page.route(/^https:/, (route) => {
    asked.push(route.request().url())
    return route.fulfill({ contentType: 'text/javascript', body: '' })
  })
  await frame.getByRole('button').click()
  await frame
    .getByText('이 화면의 일부가 동작하지 않았어요: 불러오지 못함 https://example.com/other.js')
    .waitFor()
  await frame.getByText('no requests').waitFor()
  await expect.poll(() => asked.sort()).toEqual(libraries.sort())
})
