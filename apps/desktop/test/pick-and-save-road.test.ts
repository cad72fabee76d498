// The person picks elements of a shop and signs in to it by hand, in the started application.
import { testWith } from '@pelmoria/engine/testing/test-with'
import { browserCall, SHOP_LOGIN } from '@pelmoria/stand-ins/shop'
import { expect } from 'vitest'
import { startShopVisit } from './support/shop-visit'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)
const poll = <T>(read: () => T) => expect.poll(read)

test('the person picks elements into a message, and a filled password is in none of them', async () => {
  const { page, shop, model, messageBox, work, tab } = await startShopVisit('claude')
  await work(browserCall('navigate', { url: shop.url }))
  const { run, click } = await tab()
  await poll(() => run('document.forms.length')).toBe(1)
  const fills = await work(
    browserCall('snapshot'),
    browserCall('fill_secret', { ref: '아이디', secret: 'shop', field: 'username' }),
    browserCall('fill_secret', { ref: '비밀번호', secret: 'shop', field: 'password' }),
  )
  await page.getByText('AI가 이 브라우저를 쓰고 있어요').waitFor({ state: 'detached' })
  expect(await run('document.forms[0].outerHTML'), fills.join('\n')).toContain(SHOP_LOGIN.password)
  const picking = () => run(`document.querySelector('pmx-pick') !== null`)
  const startPicking = async () => {
    await page.getByRole('button', { name: '요소 선택', exact: true }).click()
    await poll(picking).toBe(true)
  }

  await startPicking()
  await page.keyboard.press('Escape')
  await poll(picking).toBe(false)
  for (const selector of ['[type=submit]', '[type=password]', 'label + label']) {
    await startPicking()
    await click(selector)
    await page.getByText('골랐어요 — 메시지와 함께 보내져요').waitFor()
  }
  const chips = page.getByRole('list', { name: '첨부한 요소' }).getByRole('listitem')
  expect(await chips.allTextContents()).toEqual(
    [/^<button> "로그인"· 127/, /^<input>· /, /^<label> "비밀번호"/].map((text) =>
      expect.stringMatching(text),
    ),
  )

  await messageBox.and(page.locator(':focus')).press('Enter')
  await page.getByRole('button', { name: '요소 3개 첨부' }).click()
  const sentToModel = () => JSON.stringify(model.requests)
  await poll(sentToModel).toContain('스크린샷: 첨부 이미지 3번')
  expect(sentToModel()).toContain('iVBORw0KGgo') // how a PNG begins
  expect(sentToModel() + (await page.content())).not.toContain(SHOP_LOGIN.password)
  expect(shop.requests.filter(({ method }) => method === 'POST')).toEqual([])
})

test('the person signs in by hand and saves the login, and later its new password', async () => {
  const { application, page, screen, shop, call, work, tab, messageBox } = await startShopVisit('claude', {
    emptyVault: true,
  })
  await page.getByRole('tab', { name: '브라우저', exact: true }).click()
  const address = page.getByRole('textbox', { name: '주소' })
  const go = async (to: string) => {
    await address.fill(shop.url + to)
    await address.press('Enter')
  }
  await go('/')
  await page.getByRole('tab', { name: '재료 가게' }).waitFor()
  const { run, click } = await tab()
  const submitForm = async (path: string, ...values: string[]) => {
    const ready = `location.pathname === '${path}' && document.readyState === 'complete' && document.forms.length`
    await poll(() => run(ready)).toBe(1)
    await click('[name=username]')
    await poll(() => run('document.hasFocus() && document.activeElement.name')).toBe('username')
    screen.type(`${values.join('\t')}\n`)
  }
  const offer = page.getByRole('region', { name: '비밀번호 저장 제안' })
  const { username, password } = SHOP_LOGIN

  await submitForm('/', username, 'no')
  await submitForm('/refused', username, password)
  await offer.getByText(`${new URL(shop.url).host}의 비밀번호를 비밀 보관함에 저장할까요?`).waitFor()
  await offer.getByText(`아이디 ${username}`).waitFor()
  const name = offer.getByLabel('보관함 이름')
  await name.click()
  await name.fill('no/name')
  await name.press('Enter')
  await offer.getByRole('alert').waitFor()
  await name.fill('mine')
  await offer.getByRole('button', { name: '저장' }).click()
  await offer.waitFor({ state: 'detached' })
  await poll(() => page.evaluate('document.activeElement.localName')).toBe('controlledframe')
  expect((await call('vault.list', {})).secrets).toMatchObject([{ name: 'mine', origins: [shop.url] }])

  await go('/join')
  await submitForm('/join', username, 'rye-77', 'rye-77')
  await offer.getByRole('button', { name: '업데이트' }).click()
  await offer.waitFor({ state: 'detached' })

  const answers = await work(
    browserCall('navigate', { url: `${shop.url}/logout` }),
    browserCall('snapshot'),
    browserCall('fill_secret', { ref: '아이디', secret: 'mine', field: 'username' }),
    browserCall('fill_secret', { ref: '비밀번호', secret: 'mine', field: 'password', submit: true }),
    browserCall('snapshot'),
  )
  expect(answers.at(-1)).toContain(`${username} 님, 어서 오세요.`)
  expect((await page.content()) + application.output).not.toMatch(/salt bread|rye-77/)

  const { projects } = await call('project.list', {})
  const { key } = (await call('session.create', { projectId: String(projects[0]?.id) })).session
  await call('session.rename', { key, title: '간판' })
  await click('h1')
  await poll(() => page.evaluate('document.activeElement.localName')).toBe('controlledframe')
  await page.getByRole('button', { name: /^간판/ }).click({ delay: 100 })
  await messageBox.and(page.locator(':focus')).waitFor()
  screen.type('flour')
  await poll(() => messageBox.inputValue()).toBe('flour')
})
