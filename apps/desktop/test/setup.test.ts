// What a new PC shows before the application, with an engine that installs what the test says.
import { SETUP_TOOLS, type SetupItem, type SetupStatus, type SetupTool } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { type Answers, ApplicationPage } from './support/application-page'
import { accountView } from './support/records'

const app = new ApplicationPage()

const open = (answers: Answers) => app.open(answers, { newPc: true })
const chat = () => app.page.getByRole('region', { name: '타모', exact: true })
const row = (text: string) => app.page.getByRole('listitem').filter({ hasText: text })
/** The calls made for the setup, in order. */
const setupCalls = () =>
  app.calls
    .filter(([method]) => /^setup|accounts.add/.test(method))
    .map(([method, params]) => [method, ...Object.values(params)].join(' '))
const press = (name: string) => app.button(name).click()

const item = (tool: SetupTool, installed: boolean, how: SetupItem['how'] = 'run'): SetupItem => ({
  tool,
  installed,
  version: null,
  how,
  command: how === 'manual' ? null : `install ${tool}`,
  note: how === 'manual' ? '직접 설치해 주세요' : null,
})

test('what is missing gets installed, then the login opens, and the application follows', async () => {
  const items = [item('git', false, 'manual'), item('claude', false), item('uv', true), item('codex', false)]
  let login: SetupStatus['login'] = 'unknown'
  let online = false
  await open({
    'setup.status': () => ({
      ready: items.every(({ installed }) => installed) && login === 'done',
      items,
      login,
    }),
    'setup.install': ({ tool }) => {
      if (tool === 'codex' && !online) return { ok: false, message: '인터넷이 안 돼요' }
      for (const one of items) if (one.tool === tool) one.installed = true
      if (tool === 'claude') login = 'needed'
      return { ok: true, message: '설치했어요.' }
    },
    'accounts.add': () => {
      if (!online) throw new Error('창이 닫혔어요')
      login = 'done'
      return { account: accountView() }
    },
  })
  await row('Claude 로그인').filter({ hasText: '로그인을 마치지 못했어요: 창이 닫혔어요' }).waitFor()
  await row('두 번째 의견').filter({ hasText: '인터넷이 안 돼요' }).waitFor()
  await row('변경 기록').filter({ hasText: '직접 설치해 주세요' }).waitFor()
  await expect
    .poll(setupCalls)
    .toEqual([
      'setup.status',
      'setup.install claude',
      'setup.install codex',
      'setup.status',
      'accounts.add',
      'setup.status',
    ])

  online = true
  await press('다시 로그인')
  await row('Claude 로그인').filter({ hasText: '로그인됨' }).waitFor()
  await press('다시 설치')
  await row('두 번째 의견').filter({ hasText: '설치했어요.' }).waitFor()
  for (const one of items) one.installed = true
  await press('다시 확인')
  await chat().waitFor()

  // A program that was removed since then is noticed at the next start.
  items[0] = item('git', false, 'manual')
  await app.page.reload()
  await row('변경 기록').filter({ hasText: '설치 전' }).waitFor()
})

test('while an installer of the system is open, the PC is asked again, but never twice at once', async () => {
  const items = [item('claude', true), item('git', false, 'dialog')]
  const missing: SetupStatus = { ready: false, items, login: 'done' }
  const page = await open({
    'setup.status': () => missing,
    'setup.install': () => ({ ok: true, message: '설치 창을 열었어요.' }),
  })
  await page.clock.install()
  await page.reload()
  await page.getByText('설치 창에서 설치를 끝내면 자동으로 넘어가요.').waitFor()

  const asked: ((answer: SetupStatus) => void)[] = []
  app.answers['setup.status'] = () => new Promise((resolve) => asked.push(resolve))
  await page.clock.runFor(3000)
  await expect.poll(() => asked.length).toBe(1)
  await page.clock.runFor(9000)
  expect(asked).toHaveLength(1)
  asked[0]?.({ ...missing, ready: true })
  await chat().waitFor()
})

test('without Claude nobody gets past, and who skips is asked again at the next start', async () => {
  const items = [item('claude', false), item('codex', false)]
  const page = await open({
    'setup.status': () => ({ ready: false, items, login: 'unknown' }),
    'setup.install': () => ({ ok: false, message: '안 돼요' }),
  })
  const skip = page.getByRole('button', { name: '이번만 건너뛰기' })
  await row('두 번째 의견').filter({ hasText: '안 돼요' }).waitFor()
  expect(await skip.count()).toBe(0)

  items[0] = item('claude', true)
  await press('다시 확인')
  await skip.click()
  await chat().waitFor()
  await page.reload()
  await page.getByRole('heading', { name: 'pelmoria를 준비하고 있어요' }).waitFor()
})

test('an engine that cannot tell what is missing keeps nobody out', async () => {
  const page = await open({})
  await chat().waitFor()

  app.answers['setup.status'] = () => new Promise(() => {})
  await page.clock.install()
  await page.reload()
  await page.getByText('필요한 것을 확인하고 있어요…').waitFor()
  await page.clock.runFor(45_000)
  await chat().waitFor()
})

test('with every install failed, the screen says so as failures and fits the first window without scrolling', async () => {
  const page = await open({
    'setup.status': () => ({
      ready: false,
      items: SETUP_TOOLS.map((tool) => item(tool, tool === 'claude')),
      login: 'needed',
    }),
    'setup.install': () => ({
      ok: false,
      message: '설치하지 못했어요. 인터넷 연결을 확인하고 다시 눌러 주세요.',
    }),
    'accounts.add': () => Promise.reject(new Error('창이 닫혔어요')),
  })
  // The page's height in a window of 820 pixels with a title bar.
  await page.setViewportSize({ width: 1280, height: 780 })
  await expect.poll(() => page.getByRole('alert').count()).toBe(SETUP_TOOLS.length)
  expect(await page.getByRole('group').evaluate((list) => list.scrollHeight - list.clientHeight)).toBe(0)
})
