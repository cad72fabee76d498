// The demo as a newcomer sees it: the main feature of every subsystem, in the started application. The tests share one
// demo and run in order, since a scene may build on earlier ones.
import { mkdirSync, mkdtempSync, readdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { AppEntry, HarnessStatus } from '@pelmoria/contract'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { SCENES } from '@pelmoria/stand-ins/demo'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, vi } from 'vitest'
import { buildDemo } from '../../../scripts/build.mjs'
import { takePhoto } from './support/business-cards-page'
import { foreignFrame, pageIn } from './support/foreign-frame'
import { APPLICATION_NEEDS, StartedApplication } from './support/started-application'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

/**
 * The variables below are filled once and used by all tests. What the demo prints, in
 * `demo.output`, gives them its home folder, the scenes' sentences and the pairing digits. Each
 * test leaves the window in the state from which the next one goes on, and the last one ends the
 * demo, so no test can follow it.
 */
const test = testWith('ffmpeg', ...SCREEN_NEEDS, ...APPLICATION_NEEDS)

let folder: string
let personHome: string
let temporary: string
let screen: VirtualScreen
let demo: StartedApplication
let page: Page
/** The demo's own home folder. */
let home: string

beforeAll(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-'))
  // Both folders start empty and nothing but the demo is pointed at them, so the last test can
  // tell from their content whether something was left behind.
  personHome = path.join(folder, 'person')
  temporary = path.join(folder, 'tmp')
  for (const dir of [personHome, temporary]) mkdirSync(dir)
  screen = await VirtualScreen.open()
  // This is the whole environment and not an addition to that of the test run, so the person's
  // real settings do not leak in. The home, configuration and temporary paths all lead into the
  // test's folder.
  const env = {
    PATH: process.env.PATH,
    DISPLAY: screen.display,
    HOME: personHome,
    TMPDIR: temporary,
    XDG_CONFIG_HOME: personHome,
    CLAUDE_CONFIG_DIR: personHome,
    CLAUDE_CODE_USE_BEDROCK: '1', // would lead the program away from the scripted model
  }
  const launcher = await buildDemo(String(process.env.PELMORIA_BUILD))
  demo = new StartedApplication(folder, env, { launcher, guide: true })
  page = await demo.page()
  page.setDefaultTimeout(60_000)
  // The path is known only from the launcher's output, which is why this waits until the page is
  // there.
  home = /runs in (.+), which/.exec(demo.output)?.[1] ?? ''
})

afterAll(async () => {
  // The optional calls matter when the setup failed halfway and left some variables unset. The
  // folder goes last, after the processes have ended, since they could still write into it.
  demo?.killAll()
  await demo?.ended
  screen?.close()
  await rm(folder, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * `exact` applies to strings only. A pattern matches any part of a name, unless it has its own
 * anchors.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const say = async (text: string) => {
  // The button for stopping is there while an answer is running, so the next sentence waits until
  // the last turn is over.
  await button('멈추기').waitFor({ state: 'detached' })
  await page.getByRole('textbox', { name: '메시지 입력' }).fill(text)
  await page.keyboard.press('Enter')
}

test("the guide greets the newcomer, and a card of its choice leads to the agent's work", async () => {
  await button('건너뛰기').click()
  await button(/^발표자료/).click()
  await page.keyboard.press('Enter')
  await page.getByRole('region', { name: '슬라이드' }).getByText('봄 행사 알리기').waitFor()
})

test('the guide is switched off in the settings', async () => {
  await button(/사용 중/).click()
  await page.getByRole('switch', { name: '안내 보기' }).click()
})

test('every app is installed in the apps screen', async () => {
  await button('앱 화면 열기').click()
  // The list is read once, before anything is installed. Apps that were there already skip the
  // click but must still show as installed.
  const { apps } = await page.evaluate<{ apps: AppEntry[] }>(`pelmoria.call('apps.list', {})`)
  for (const { name, installed } of apps) {
    const app = page.getByRole('listitem', { name, exact: true })
    if (!installed) await app.getByRole('button', { name: '설치', exact: true }).click()
    await app.getByText('설치됨', { exact: true }).first().waitFor()
  }
  await button(/^타모/).click()
})

test('the assistant answers any other sentence, a number, and a declined card', async () => {
  await say('안녕')
  await page.getByText('데모에서는 정해진 문장에만 답해요').waitFor()
  // The number leads to an approval card, and declining it must be told in the chat.
  await say('1')
  await button('거절').click()
  await page.getByText('하지 못했어요: 사용자가 거절했어요').waitFor()
})

test('a conversation begins in the sample project', async () => {
  for (const name of ['동네 빵집', '새 대화']) {
    await page.getByRole('navigation').getByRole('button', { name, exact: true }).click()
  }
  await page.getByRole('region', { name: '동네 빵집', exact: true }).waitFor()
})

test('the runtime for pictures on this PC installs in seconds, without a network', async () => {
  await page.evaluate(`pelmoria.call('image.local.install', {})`)
  const device = `(async () => (await pelmoria.call('image.local.status', {})).installed?.device)()`
  // Until the installation is done, the device can be undefined. The expectation then throws, and
  // `waitFor` tries again for up to 30 seconds.
  await vi.waitFor(async () => expect(await page.evaluate(device)).toBe('cpu'), 30_000)
})

// `test.for` hands over the scene as one object and makes a test of each, so a failing scene is
// named by its sentence.
test.for(SCENES)('scene: $sentence', async ({ sentence, secret, expected, card }) => {
  // Covers both ways in which the application asks: a card in the chat, whose button has one of
  // three names, or a dialog to confirm.
  const approveButton = page
    .getByRole('region', { name: /^승인 요청/ })
    .getByRole('button', { name: /^(올리기|실행|만들어 채우기)$/ })
    .or(page.getByRole('alertdialog').getByRole('button', { name: '확인' }))
  expect(demo.output).toContain(sentence)
  await say(sentence)
  if (secret) {
    await page.getByLabel(secret.field, { exact: true }).fill(secret.value)
    await button('보관함에 저장').click()
  }
  const end = page.getByText(expected).first()
  // The number of cards differs from scene to scene, so each round waits for either the expected
  // text or another card, and approves the card.
  while (!(await end.isVisible())) {
    await end.or(approveButton).first().waitFor({ timeout: 90_000 }) // A busy machine needs long for a film.
    // Wait until this very button disappears. Waiting for "no button" could miss the moment before the next card.
    const [shown] = await approveButton.elementHandles()
    // `elementHandles` does not wait, so there is no button if the end came first, and the loop
    // finishes. A handle stays with its element, while a locator would find the next card's button
    // and wait for the wrong one.
    await shown?.click()
    await shown?.waitForElementState('hidden')
  }
  // Checked right away, since a long chat draws only its newest messages.
  if (card)
    await pageIn(foreignFrame(page, `AI가 만든 화면: ${card.title}`))
      .getByText(card.text)
      .waitFor()
})

test('the scenes leave their work in the project and the rail', async () => {
  expect(readdirSync(path.join(home, '동네 빵집'))).toContain('menu-backup.md')
  // A tool can be open already, have a visible tab, or be found only in the menu for more tools.
  // The checks do not wait, so the window must be at rest when this is called.
  const openTab = async (name: string) => {
    const body = page.getByRole('region', { name })
    if (await body.isVisible()) return body
    const tab = page.getByRole('tab', { name })
    if (await tab.isVisible()) await tab.click()
    else {
      await button('도구 더 보기').click()
      await page.getByRole('menuitem', { name }).click()
    }
    return body
  }
  await (await openTab('할 일')).getByText('가격표 고치기').waitFor()
  await (await openTab('백그라운드')).getByRole('button', { name: '완료 1' }).waitFor()
  await (await openTab('VideoPelmoria')).getByText('총 12초').waitFor()
  await openTab('명함')
  await takePhoto(page)
  await page.getByText('Claude가 읽었어요').waitFor()
  await button('저장').click()
  await button(/^박서준/).waitFor()
})

test('both threads have reported', async () => {
  // Conversations that are no threads have no `threadOf` and drop out through the empty array.
  // Hence the result shows that there are exactly two threads, both done.
  const threads = await page.evaluate(`(async () => {
    const { projects } = await pelmoria.call('project.list', {})
    const projectId = projects.find(({ name }) => name === '동네 빵집').id
    const { sessions } = await pelmoria.call('session.list', { projectId })
    return sessions.flatMap(({ threadOf }) => threadOf?.state ?? [])
  })()`)
  expect(threads).toEqual(['done', 'done'])
})

test('an example of the automations screen is drafted, saved and run', async () => {
  for (const name of ['자동화', '저장공간 정리', '만들기', '저장']) await button(name).click()
  await page.getByText('동네 빵집 스크립트가 돌려요').waitFor()
  await page
    .getByRole('listitem', { name: '저장공간 정리' })
    .getByRole('button', { name: '지금 실행' })
    .click()
  await page.getByText('자동화가 보낸 요청을 받았어요').waitFor()
})

test('the mail autopilot drafts a reply, which is edited and sent', async () => {
  await button(/사용 중/).click()
  await page.getByRole('switch', { name: '가게 새 메일 먼저 읽기' }).click()
  await page.getByLabel('하루 상한').fill('20')
  await page.keyboard.press('Enter')
  // The 20 in this text shows that the new limit was taken over, beside the 2 mails already read
  // today.
  await page.getByText('오늘 2통 읽음 · 하루 20통까지').waitFor()
  await button(/돌아가기/)
    .first()
    .click()

  const card = page.getByRole('region', { name: /^승인 요청 · 메일 '가게'/ })
  await card.getByRole('button', { name: '고치기' }).click()
  await card.getByLabel('답장 초안 고치기').fill('9시까지 준비할게요.')
  await card.getByRole('button', { name: '고친 초안 저장' }).click()
  // The draft has version 2 once the edit is stored. Sending waits for that, so that the corrected
  // text goes out and not the first draft.
  await expect
    .poll(() => page.evaluate(`pelmoria.call('mail.items', { state: 'drafted' })`), { timeout: 30_000 })
    .toMatchObject({ items: [{ draftVersion: 2 }] })
  await card.getByLabel('답장 초안 고치기').waitFor({ state: 'detached' })
  // Playwright refuses to click when a locator matches several elements, so exactly one card must
  // be left before the button is pressed.
  await expect.poll(() => card.count(), { timeout: 30_000 }).toBe(1)
  await card.getByRole('button', { name: '보내기' }).click()
  await page.getByText("메일 '가게' · sujin@dalbit.example에게 답장을 보냈어요").waitFor()
  await page.getByText('새 메일 1통 — 일정 1').waitFor()
  const sent = await page.evaluate(`pelmoria.call('mailbox.list', { box: 'sent', query: 'to:sujin' })`)
  // The sent mail holds the words typed above, which proves that the edit was sent.
  expect(sent).toMatchObject({ items: [{ snippet: '9시까지 준비할게요.' }] })
})

test('the built-in checks remove an old work tree and turn two lessons into a rule', async () => {
  const call = <Answer>(method: string, params = {}) =>
    page.evaluate<Answer>(`pelmoria.call('${method}', ${JSON.stringify(params)})`)
  const openLessonCounts = async () =>
    (await call<HarnessStatus>('harness.status')).lessons.map(({ count }) => count)
  // One lesson that was counted twice. After the check has made a rule of it, the entry remains
  // with a count of 0.
  expect(await openLessonCounts()).toEqual([2])
  await call('checks.runNow', { id: 'harness-evolve' })
  await page.getByText('날짜는 한국 시간으로 — AGENTS.md을(를) 고쳤어요').first().waitFor()
  expect(await openLessonCounts()).toEqual([0])

  await call('checks.runNow', { id: 'disk-hygiene' })
  // Other approval cards may be in the chat, so the card is chosen by the name of the work tree
  // that is to go.
  await page
    .getByRole('region', { name: /^승인 요청/ })
    .filter({ hasText: '봄맞이 행사' })
    .getByRole('button', { name: '올리기', exact: true })
    .click()
  await page.getByText('작업 폴더 1개를 지웠어요').first().waitFor()
  // Sorted, since the order in which a folder is read is not fixed. Only the old work tree may be
  // missing.
  expect(readdirSync(path.join(home, 'code')).sort()).toEqual(['예약 사이트', '쿠폰'])
})

test('a meeting is recorded and asked about, and its minutes go into the team room', async () => {
  for (const name of ['회의', '회의 녹음']) await button(name).click()
  const bar = page.locator('[data-meeting-bar]')
  // Something must have been transcribed before the helper is asked about the meeting.
  await page
    .getByRole('region', { name: '실시간 받아쓰기' })
    .getByText('나 나')
    .first()
    .waitFor({ timeout: 60_000 })
  await page.getByRole('textbox', { name: '회의 도우미' }).fill('무슨 이야기였지?')
  await page.keyboard.press('Enter')
  await page.getByText('늘 이렇게 답해요').waitFor()
  // Looked up inside the bar, because the chat has a button of the same name for a running answer.
  await bar.getByRole('button', { name: '멈추기' }).click()
  await bar.getByRole('button', { name: '닫기' }).click()
  await button('방에 올리기').click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /빵집 식구들/ })
    .click()
  await page.getByText('빵집 식구들에 올렸어요').waitFor()
})

test('the agents have the plug-in', async () => {
  const harness = await page.evaluate<{ dir: string }>(`pelmoria.call('harness.status', {})`)
  // The dot before the last part matches any single character, so either kind of path separator
  // fits.
  expect(harness.dir).toMatch(/plugins.pelmoria$/)
})

test('"@AI" in the team room is answered with a file, after two cards', async () => {
  await button(/^팀 채팅/).click()
  await button(/^빵집 식구들/).click()
  await page.getByPlaceholder('@AI로 AI 부르기').fill('@AI 봄 신메뉴를 제안해 줘')
  await page.keyboard.press('Enter')
  const chat = page.getByRole('dialog')
  // The cards come one after the other, first for the command and then for what goes under the
  // answer. Each is found by its own label, so the second click cannot hit the first card.
  for (const name of [/^승인 요청.*echo/, /^승인 요청.*AI 답 아래에/]) {
    await chat
      .getByLabel(name)
      .getByRole('button', { name: /^(올리기|실행)$/ })
      .click()
  }
  await chat.getByText('spring-menu.md', { exact: true }).waitFor()
})

test('the phone and the second PC pair by the digits that the demo prints', async () => {
  // Searches the whole output each time, so a line printed before the call is found too. Returns
  // the part in brackets, such as the digits.
  const untilPrinted = (line: RegExp) => vi.waitUntil(() => line.exec(demo.output)?.[1], { timeout: 30_000 })
  await page.evaluate(`pelmoria.call('remote.setEnabled', { enabled: true })`)
  // The same digits must appear in the application as the demo's phone shows, before the person
  // allows the pairing.
  await page.getByText(await untilPrinted(/It shows (\d+ \d+)/)).waitFor()
  await button('허락').click()
  expect(await untilPrinted(/The phone is connected, and sees: (.+)/)).toContain('동네 빵집')

  await button(/^PC 고르기/).click()
  await page.getByRole('menuitemradio', { name: '가게 PC' }).click()
  await page.getByText(await untilPrinted(/"가게 PC" shows (\d+ \d+)/)).waitFor()
  await page.getByText('암호화 연결됨 · 가게 PC').waitFor()
  await button('가게 장부').waitFor()
  // The window now works on the second PC, so this sentence is answered there.
  await say('안녕')
  await page.getByText('데모에서는 정해진 문장에만 답해요').last().waitFor()
})

test('the teammate answers in the team room', async () => {
  const call = <Answer>(fn: string, args = {}) =>
    page.evaluate<Answer>(
      `pelmoria.call('rooms.call', ${JSON.stringify({ fn, args })}).then(({ result }) => result)`,
    )
  const [{ id: room }] = await call<[{ id: string }]>('room_list')
  await call('room_send', { room, body: '버터는 제가 살게요' })
  // Asks for one message, the newest. At first that is the person's own, so the check repeats
  // until the teammate's answer has taken its place.
  await expect
    .poll(() => call('room_messages', { room, before: null, max: 1 }), { timeout: 40_000 })
    .toMatchObject([{ author: { name: '서연' } }])
})

test('nothing of the person is touched or left behind', async () => {
  // The demo has to end by itself with code 0 before anything is counted, since processes still
  // running or files still open would say nothing about what it leaves behind.
  expect(await demo.end('SIGTERM')).toBe(0)
  expect([...demo.running(), ...demo.workingIn(folder)]).toEqual([])
  expect([readdirSync(temporary), readdirSync(personHome)]).toEqual([[], []])
})
