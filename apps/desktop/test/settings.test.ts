// The settings and the apps screen with a simulated engine, which may be slow, old or failing.
import type { AppEntry, ApprovalMode, MethodResult, ProviderState } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { type Answers, ApplicationPage } from './support/application-page'
import { PHONE } from './support/other-pc-page'
import { accountView, harnessStatus, projectView } from './support/records'

/**
 * One page object serves the whole file. The helpers below read its page when they are called, so
 * a test must open the application before using them.
 */
const app = new ApplicationPage()

const open = async (answers: Answers) => {
  const page = await app.open(answers)
  await app.button(/사용 중/).click()
  return page
}
const section = (name: string) => app.page.getByRole('region', { name, exact: true })
const row = (text: string) => app.page.getByRole('listitem').filter({ hasText: text })
const toggle = (name: string) => app.page.getByRole('switch', { name, exact: true })
const radio = (name: string) => app.page.getByRole('radio', { name })
/**
 * Builds an engine answer that rejects. The page shows the given reason after its own sentence,
 * which is how tests recognise the failure.
 */
const refuse = (why: string) => () => Promise.reject(new Error(why))

test('the settings take the place of the sidebar, which comes back as it was; a link leads to its heading', async () => {
  const page = await app.open({ 'harness.status': () => harnessStatus() })
  await app.button('사이드바 접기').click()
  await app.button('설정').click()
  await section('하네스·도구').waitFor()
  expect(await page.getByRole('navigation', { name: '대화 목록' }).count()).toBe(0)

  const current = page.locator('a[aria-current]')
  expect(await current.innerText()).toBe('Claude 계정')
  // The arrow key is tried at phone size and the old size is then restored. The size can be null
  // when no fixed viewport is set, hence the condition.
  const wide = page.viewportSize()
  await page.setViewportSize(PHONE)
  await current.press('ArrowRight')
  await page.locator('a:focus', { hasText: '타모 연결' }).waitFor()
  if (wide) await page.setViewportSize(wide)
  await page.getByRole('link', { name: 'ImagePelmoria·VideoPelmoria' }).press('Enter')
  // A missing box gives undefined, which fails the comparison and makes the poll try again until
  // the button has scrolled up far enough.
  await expect.poll(async () => (await app.button('앱 화면 열기').boundingBox())?.y).toBeLessThan(720)
  expect(await current.innerText()).toBe('Claude 계정')
  // Following the link also moved the keyboard's place, so one Tab reaches the button of that
  // section and Enter opens the apps screen.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByText('앱 목록을 읽는 중…').waitFor()
  // The sidebar was folded before the settings opened, so it must return folded, without its apps
  // button.
  await app.button('사이드바 펼치기').waitFor()
  expect(await app.button('앱').count()).toBe(0)
})

test('after a press the arrow keys scroll the settings, and the way back leads to the conversation', async () => {
  const check = {
    ...{
      id: 'disk',
      title: '디스크 정리',
      schedule: '0 13 * * *',
      scheduleText: '매일 13:00',
      enabled: true,
    },
    ...{ briefing: true, running: false, nextAt: 1, lastRun: null },
  }
  const view = { checks: [check], briefingAt: '08:00', events: [] }
  // Object.assign changes the shared view and returns it, so later readings of the list also carry
  // the new time.
  const page = await app.openConversation({
    'checks.list': () => view,
    'checks.setBriefingAt': ({ at }) => Object.assign(view, { briefingAt: at }),
    'checks.toggle': () => view,
  })
  await app.button(/사용 중/).click()
  const time = page.getByLabel('아침 브리핑 시각')
  await time.click()
  await time.fill('09:00')
  await toggle('디스크 정리 켜기').click()
  // If the focus were still in the time field, these keys would step 09:00 onward and could send
  // more times. The single recorded call shows that they did not.
  for (let times = 0; times < 3; times++) await page.keyboard.press('ArrowUp')
  expect(app.called('checks.setBriefingAt')).toEqual([{ at: '09:00' }])
  await app.button('대화로 돌아가기').click()
  await page.getByRole('region', { name: '가게', exact: true }).waitFor()
})

test('a link that is followed before its section has loaded still leads there', async () => {
  let answer: (() => void) | undefined
  const page = await open({
    'harness.status': () => new Promise((resolve) => (answer = () => resolve(harnessStatus()))),
  })
  await page.getByRole('link', { name: '하네스·도구' }).click()
  // The request must have reached the engine before it is answered. Otherwise there would be no
  // function to call yet and the section would stay unloaded.
  await expect.poll(() => answer).toBeDefined()
  answer?.()
  // The selector matches only while the heading has the focus, so the poll checks the focus and
  // the scroll position together.
  const heading = page.locator('#harness-title:focus')
  await expect.poll(async () => (await heading.boundingBox())?.y).toBeLessThan(100)
})

test('the keyboard keeps its place when an app is installed and removed, and when the sidebar folds', async () => {
  const tax: AppEntry = { id: 'tax', name: '세금', description: '', needs: [], installed: false }
  // Answers an install or removal in a fixed order: the focus is lost first, then the event
  // changes the list, then the call returns. The page therefore has to put the focus on a button
  // that did not exist at the press.
  const change = (installed: boolean) => async () => {
    const apps = [{ ...tax, installed }]
    await app.page.locator(':focus').waitFor({ state: 'detached' }) // the button is disabled meanwhile
    await app.tell({ type: 'apps.changed', apps })
    return { apps }
  }
  const page = await app.open({
    'apps.list': () => ({ apps: [tax] }),
    'apps.install': change(true),
    'apps.remove': change(false),
  })
  await app.button('앱').click()
  // Each row gives the button to press and the one that must have the focus afterwards. The rows
  // build on each other: the third confirms the question that the second opened.
  for (const [pressed, focused] of [
    ['설치', '제거…'],
    ['제거…', '취소'],
    ['제거', '설치'],
    ['사이드바 접기', '사이드바 펼치기'],
    ['사이드바 펼치기', '사이드바 접기'],
  ] as const) {
    await app.button(pressed).press('Enter')
    await app.button(focused).and(page.locator(':focus')).waitFor()
  }
})

test('accounts show their state and usage, follow the engine, and tell why one was not added', async () => {
  // setHours returns a timestamp for today at 12:05 local time, which account B's row shows as
  // 12:05.
  const noon = new Date().setHours(12, 5)
  const accounts = [
    accountView({ usagePct: 41.6 }),
    accountView({ id: 'b', label: 'B', status: 'limited', limitedUntil: noon, usagePct: 97 }),
  ]
  const page = await open({
    'accounts.list': () => ({ accounts, auto: true }),
    'accounts.add': refuse('창이 닫혔어요'),
    'accounts.setAuto': refuse('디스크가 가득 찼어요'),
  })
  // A usage of 41.6 is shown rounded as 42%. The limited account shows when it can be used again
  // in place of its 97%.
  expect(await row('계정 A').textContent()).toBe('계정 A지금 쓰는 중an***@example.com사용량 42%빼기')
  expect(await row('계정 B').textContent()).toBe('계정 Ban***@example.com한도 닿음 · 12:05에 다시 써요빼기')

  // The engine's answer holds this same array, so the entry is gone from the next reading. The
  // event still names b, and the row disappears only if the page reads the list again.
  accounts.pop()
  await app.tell({ type: 'account.limited', accountId: 'b', until: noon })
  await row('계정 B').waitFor({ state: 'detached' })

  await toggle('자동 전환').click()
  await app.button('Claude 계정 추가').click()
  await page.getByText('계정을 추가하지 못했어요 · 창이 닫혔어요').waitFor()
  expect(app.called('accounts.setAuto')).toEqual([{ auto: false }])
  await expect.poll(() => toggle('자동 전환').isChecked()).toBe(true)
})

test('a mode that was not stored does not stay chosen, and an older engine gets its switch', async () => {
  // This engine knows no mode, only the automatic switch, and the cast lets the smaller answer
  // pass the type check.
  const stored = { rules: ['npm install'], auto: false }
  await open({
    'approval.rules': () => stored as MethodResult<'approval.rules'>,
    'approval.forget': ({ rule }) => {
      stored.rules = stored.rules.filter((one) => one !== rule)
      return { ok: true }
    },
    'approval.setAuto': ({ auto }) => {
      if (!auto) throw new Error('디스크가 가득 찼어요')
      stored.auto = auto
      return { ok: true }
    },
  })
  await expect.poll(() => radio('하나하나 묻기').isChecked()).toBe(true)
  // Moving the focus through the options with the arrow keys selects none of them.
  await radio('하나하나 묻기').press('ArrowUp')
  await radio('자동 승인').and(app.page.locator(':focus')).press('ArrowUp')
  // The first wish is sent as auto true, which this engine shows as 자동 승인. The second is sent as
  // auto false, which it refuses, so the choice returns to 자동 승인 both times.
  for (const wish of ['모두 허용', '하나하나 묻기']) {
    await radio(wish).click()
    await expect.poll(() => radio('자동 승인').isChecked()).toBe(true)
  }
  // Two calls for two clicks also prove that the arrow keys above sent nothing.
  expect(app.called('approval.setAuto')).toEqual([{ auto: true }, { auto: false }])

  await app.button('npm install 허용 해제').click()
  await section('승인').getByText('아직 없어요').waitFor()
})

test('a button allows the managers everything, since the mode shows as chosen before it is', async () => {
  const stored = { rules: [], auto: true, mode: 'all' as ApprovalMode, managersAsk: true }
  await open({
    'approval.rules': () => stored,
    'approval.setMode': ({ mode }) => {
      // Setting a mode, even the one already stored, ends the managers' own asking. The button
      // relies on this, since it sends the mode all a second time.
      Object.assign(stored, { mode, managersAsk: false })
      return { ok: true }
    },
  })
  await expect.poll(() => radio('모두 허용').isChecked()).toBe(true)
  await app.button('PM도 모두 허용').click()
  await section('승인').getByText('위에서 고른 대로 해요').waitFor()
  expect(app.called('approval.setMode')).toEqual([{ mode: 'all' }])
})

test('a double click takes one entry out of a list, not also the next, which moves under the pointer', async () => {
  let accounts = ['a', 'b', 'c'].map((id) => accountView({ id }))
  await open({
    'accounts.list': () => ({ accounts, auto: true }),
    'accounts.remove': ({ id }) => {
      accounts = accounts.filter((one) => one.id !== id)
      return { ok: true }
    },
  })
  const remove = section('Claude 계정').getByRole('button', { name: '빼기' })
  await remove.first().click()
  // The list must have closed up before the second press, so that the button of b lies where the
  // button of a was.
  await expect.poll(() => remove.count()).toBe(2)
  // The pointer has not moved, and a click count of 2 marks this press as the second half of a
  // double click. If it counted, b would go here and c at the next click.
  await app.page.mouse.down({ clickCount: 2 })
  await app.page.mouse.up({ clickCount: 2 })
  // A separate click removes the next entry.
  await remove.first().click()
  await expect.poll(() => remove.count()).toBe(1)
  expect(app.called('accounts.remove')).toEqual([{ id: 'a' }, { id: 'b' }])
})

test('an answer that lands last does not put an older state of the tools back', async () => {
  const tools = (['browser', 'ui', 'tax'] as const).map((id) => ({ id, on: true, available: id !== 'tax' }))
  // The clone makes each answer a snapshot. With shared objects the answer held back below would
  // take on later changes and would no longer be old.
  const list = () => ({ projects: [projectView({ tools: structuredClone(tools) })] })
  await open({
    'project.list': list,
    'project.setTools': (wish) => {
      for (const tool of tools) tool.on = wish.tools[tool.id] ?? tool.on
      return { project: projectView() }
    },
    'project.setConnectors': refuse('없는 프로젝트예요'),
  })
  // The three tools and the external connectors make four. The tax tool is on but not available,
  // so it is not counted, which leaves the browser and the cards.
  await app.button('가게 2/4 켜짐').click()
  expect(await toggle('가게 세금 장부').isDisabled()).toBe(true)

  let release: (() => void) | undefined
  // Holds back one reading. It restores the normal answer first and takes its snapshot at once, so
  // the held list has the browser off but the cards still on.
  app.answers['project.list'] = () => {
    app.answers['project.list'] = list
    const older = list()
    return new Promise((resolve) => {
      release = () => resolve(older)
    })
  }
  await toggle('가게 브라우저').click()
  // Waits until the first switch has caused its reading, so that the second switch gets the normal
  // answer and overtakes it.
  await expect.poll(() => release).toBeDefined()
  await toggle('가게 화면 카드').click()
  await app.button('가게 0/4 켜짐').waitFor()
  // From here on loading never finishes, so it cannot correct what the older answer did.
  app.answers['project.list'] = () => new Promise(() => {})
  release?.()
  // The refused connector gives a later message to wait for, so the check of the cards comes after
  // the older answer was released.
  await toggle('가게 외부 커넥터').click()
  await app.page.getByText('바꾸지 못했어요 · 없는 프로젝트예요').waitFor()
  expect(await toggle('가게 화면 카드').isChecked()).toBe(false)
})

test('a switch of the long conversations sends its own key, and goes back when that fails', async () => {
  await open({
    'sessions.settings': () => ({ autoHide: true, handoffAuto: true, transcriptDays: 30 }),
    'sessions.setSettings': refuse('디스크가 가득 찼어요'),
  })
  const hide = toggle('3일 넘게 손대지 않은 대화는 목록에서 숨기기')
  await hide.click()
  await section('긴 대화').getByRole('alert').waitFor()
  await expect.poll(() => hide.isChecked()).toBe(true)
  // The call carries the changed key alone. Sending the other settings along could overwrite
  // values that changed elsewhere.
  expect(app.called('sessions.setSettings')).toEqual([{ autoHide: false }])
})

test('the connections are grouped, and only a server of the person can be signed in to', async () => {
  const mail = ['search_threads', 'get_thread', 'send_message', 'reply_message']
  const page = await open({
    'zun.connections': () => ({
      account: null,
      checkedAt: null,
      settled: true,
      servers: [
        { name: 'claude.ai Gmail', status: 'connected', tools: mail },
        { name: 'claude.ai Figma', status: 'needs-auth', tools: [] },
        { name: 'mine', status: 'needs-auth', tools: [] },
        { name: 'pelmoria-ui', status: 'connected', tools: [...'abcdefgh'] },
      ],
    }),
    'mcp.list': () => ({
      account: null,
      servers: [
        { name: 'mine', scope: 'user', transport: 'http', url: 'https://x.invalid', projectId: null },
      ],
    }),
    'mcp.login': refuse('시간이 지났어요'),
  })
  // The four mail tools are shown as three readable labels, with sending first and not in the
  // order of the list.
  await row('Gmail').getByText('메일 보내기 · 메일 찾기 · 메일 읽기').waitFor()
  await row('Gmail').getByText('보내는 주소').waitFor()
  // Of eight tools the first six are named and the other two are counted.
  await row('채팅 카드').getByText('a · b · c · d · e · f · 외 2개').waitFor()
  // Two servers need a sign-in, but mine is in the person's own list, so Figma is the one
  // connector counted here.
  await app.button('연결 안 된 커넥터 1개').click()
  await row('Figma').getByText('커넥터에서 다시 연결해 주세요').waitFor()
  // A click needs exactly one match, so this would also fail if the Figma connector offered a
  // sign-in button.
  await section('타모 연결').getByRole('button', { name: '로그인' }).click()
  await page.getByText('로그인하지 못했어요 · 시간이 지났어요').waitFor()
  expect(app.called('mcp.login')).toEqual([{ name: 'mine' }])
})

test('a server that is typed while the last one is being added stays', async () => {
  let added: (() => void) | undefined
  await open({
    'mcp.list': () => ({ account: null, servers: [] }),
    'mcp.add': () => new Promise((resolve) => (added = () => resolve({ account: null, servers: [] }))),
  })
  const field = (name: string) => section('내 MCP 서버').getByRole('textbox', { name })
  await field('이름').fill('one')
  await field('주소').fill('https://one.invalid')
  await field('주소').press('Enter')
  await expect.poll(() => added).toBeDefined()
  // The name changes while the first server is still being added, so the answer finds one edited
  // field and one untouched field.
  await field('이름').fill('two')
  added?.()
  // The emptied address shows that the answer has been handled. Checking the name earlier would
  // prove nothing.
  await expect.poll(() => field('주소').inputValue()).toBe('')
  expect(await field('이름').inputValue()).toBe('two')
})

test('a missing uv is installed with graphify, and only after the question', async () => {
  const page = await open({
    'harness.status': () => harnessStatus({ uv: { installed: false, version: null } }),
    'harness.install': () => {
      // From now on the status reports uv as present, so the install button can disappear when the
      // page reads it again.
      app.answers['harness.status'] = () => harnessStatus()
      return { ok: true, message: '설치했어요' }
    },
  })
  const install = app.button('설치')
  await install.click()
  await page.getByRole('alertdialog', { name: '설치 확인' }).waitFor()
  await page.keyboard.press('Escape')
  expect(app.called('harness.install')).toEqual([])
  // Escape closed the question and put the focus back on the install button, so Enter opens it
  // again without a click.
  await page.keyboard.press('Enter')
  await app.button('설치하기').click()
  await page.getByText('설치했어요').waitFor()
  await install.waitFor({ state: 'detached' })
})

test('a switch of the harness moves at once, although its tools are asked for their versions again', async () => {
  await open({
    'harness.status': () => harnessStatus(),
    'harness.setExperience': () => {
      // Later status requests stay unanswered, so the switch can move only on the strength of its
      // own successful call.
      app.answers['harness.status'] = () => new Promise(() => {})
      return { ok: true }
    },
  })
  await toggle('경험 기록').click()
  // A second request proves that the new reading has begun and is pending when the switch is
  // checked.
  await expect.poll(() => app.called('harness.status').length).toBeGreaterThan(1)
  expect(await toggle('경험 기록').isChecked()).toBe(false)
})

test('a key that is refused stays in its field, and one that is taken is gone from the page', async () => {
  const gemini: ProviderState = {
    id: 'gemini',
    state: 'login',
    version: '1',
    note: null,
    apiKey: 'available',
  }
  const page = await open({
    'harness.status': () => harnessStatus(),
    'providers.status': () => ({ providers: [gemini] }),
    'harness.setGeminiKey': ({ key }) => ({ ok: key === 'good', message: `${key.length}글자` }),
    'providers.login': ({ key }) => {
      // The first press sends no key, and this answer makes the page ask for one. The second call
      // brings it and changes the shared record to on.
      if (!key) return { ok: false, needKey: true, message: '키가 필요해요' }
      gemini.apiKey = 'on'
      return { ok: true, message: '켰어요' }
    },
  })
  const apiKey = page.getByLabel('Gemini API 키 (Gemini 대화에도 같이 써요)')
  // The padded key has six characters but arrives with four, so the spaces are cut before sending.
  // A refused key stays to be corrected, and an accepted one is cleared.
  for (const [typed, said, left] of [
    ['bad', '3글자', 'bad'],
    [' good ', '4글자', ''],
  ] as const) {
    await apiKey.fill(typed)
    await apiKey.press('Enter')
    await page.getByText(said).waitFor()
    expect(await apiKey.inputValue()).toBe(left)
  }

  await app.button('API 키로 켜기').click()
  await page.getByLabel('이미지·음성·의견에도').fill('good')
  await app.button('저장하고 켜기').click()
  await app.button('API 키 쓰지 않기').waitFor()
  expect(await page.getByLabel('이미지·음성·의견에도').count()).toBe(0)
  await expect.poll(() => app.called('providers.status')).toContainEqual({ refresh: true })
})

test('an app that cannot be removed keeps its question, until it is removed in another window', async () => {
  const dispatch: AppEntry = { id: 'dispatch', name: '지시함', description: '', needs: [], installed: true }
  const page = await app.open({
    'apps.list': () => ({ apps: [dispatch] }),
    'apps.remove': refuse('멈추지 못했어요'),
  })
  await app.button('앱').click()
  await app.button('제거…').click()
  await app.button('제거').click()
  await page.getByText('멈추지 못했어요').waitFor()
  await page.getByRole('alertdialog').getByText('이 PC의 중앙이 멈춰').waitFor()

  // The event alone reports the removal. The open question must close with it, as there is nothing
  // left to remove.
  await app.tell({ type: 'apps.changed', apps: [{ ...dispatch, installed: false }] })
  // Leaves the pointer on the install button. The raw mouse presses below carry no position and
  // land here, whatever the page shows there by then.
  await app.button('설치').hover()
  expect(await page.getByRole('alertdialog').count()).toBe(0)
  app.answers['apps.install'] = async () => {
    await app.tell({ type: 'apps.changed', apps: [dispatch] })
    return { apps: [dispatch] }
  }
  await page.mouse.down()
  await page.mouse.up()
  await app.button('제거…').waitFor()
  // The installed app now has its removal button under the pointer. This second half of a double
  // click must not open the question.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  expect(await page.getByRole('alertdialog').count()).toBe(0)
  // One reading of the list was enough, so the later states came from the events and the answers
  // of the calls.
  expect(app.called('apps.list')).toHaveLength(1)
})
