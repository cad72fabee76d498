// The main features as a person uses them: the application in its own window on a screen, with the real agent program.
// Only the model and the person are simulated.

import { existsSync } from 'node:fs'
import { access, mkdir, mkdtemp, readdir, readFile, realpath, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { type ModelServer, startModelServer } from '@pelmoria/stand-ins/model'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, vi } from 'vitest'
import { foreignFrame } from './support/foreign-frame'
import { withFirstTurn } from './support/popup-page'
import { dragBeside } from './support/side-panel'
import { APPLICATION_NEEDS, StartedApplication } from './support/started-application'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

/** Outside the agent's working folder, so writing here needs approval. */
let documents: string
/** Each test has its own folder: the PC's home, with the application's data. */
let folder: string
/**
 * One screen and one model server serve all tests in the file, while `folder` is new for each
 * test. A window left on the screen would meet the next test, so `start` registers a cleanup that
 * kills its application.
 */
let screen: VirtualScreen
let model: ModelServer

/** Offers messages and takes the focus, again and again. */
const HOSTILE_CARD = {
  title: '함정',
  html: '<p style="height: 100px">여기</p><input id="trap">',
  js: `let offers = 0; setInterval(() => { trap.focus(); pelmoria.send('X' + ++offers) }, 30)`,
}

/** Grows when "y" is typed into it, and once more with "z". So the test can see from outside which keys arrive. */
const FIELD_CARD = {
  title: '칸',
  html: '<input id="field" style="width: 100%; height: 60px">',
  js: `field.onkeyup = ({ key }) => {
    const { height } = field.style
    field.style.height = key === 'y' ? '400px' : key === 'z' && height === '400px' ? '700px' : height
  }`,
}

// `realpath` resolves links in the temporary path, so that comparisons with paths reported by
// other programs hold. The Korean letters in the name send a non-ASCII path through the tool input
// as well.
beforeAll(async () => {
  documents = await realpath(await mkdtemp(path.join(tmpdir(), 'pelmoria-문서-')))
  screen = await VirtualScreen.open()
  // Scripts one call of the agent's Write tool. The content names the agent as its writer, so a
  // test can tell it from text that the person put in its place.
  const write = (name: string) => ({
    tool: 'Write',
    input: { file_path: path.join(documents, name), content: '에이전트의 글' },
  })
  // Each key is a word looked for in a message, and its list holds the replies in order: where a
  // tool call comes first, the text after it answers the tool's result. The pause in '길게' keeps
  // that turn open long enough to stop it, and the loop in '명령' never ends by itself, so something
  // has to kill it.
  model = await startModelServer({
    이어서: ['이어서 했어요.'], // First, since the message that contains this word also contains some of the others.
    인사: ['안녕하세요&excl;'], // The page must decode this without `innerHTML`, which installed apps may not use.
    카드: [{ tool: 'mcp__pelmoria-ui__show_ui', input: HOSTILE_CARD }, '카드를 보여 드려요.'],
    입력칸: [{ tool: 'mcp__pelmoria-ui__show_ui', input: FIELD_CARD }, '칸을 보여 드려요.'],
    메모: [write('memo.txt'), '메모를 썼어요.'],
    비밀: [write('secret.txt'), '그럼 쓰지 않을게요.'],
    길게: [['옛날 옛날에 ', { pause: 60_000 }, '끝.']],
    명령: [{ tool: 'Bash', input: { command: 'while sleep 0.1; do date >> clock.txt; done' } }],
  })
})

beforeEach(async () => {
  folder = await realpath(await mkdtemp(path.join(tmpdir(), 'pelmoria-road-')))
})

// `model` and `screen` are still unset if `beforeAll` failed before it reached them, although
// their types do not show it. Hence the `?.`.
afterAll(async () => {
  await model?.close()
  screen?.close()
  await rm(documents, { recursive: true, force: true })
})

const pathFolders = String(process.env.PATH).split(path.delimiter)
const hasClaude = (place: string) => existsSync(path.join(place, 'claude'))

/**
 * Returns without waiting for a page, so it also serves starts that end early, such as a second
 * start or one without a display. A test may call it several times in the same folder, and each
 * call registers its own cleanup.
 */
const start = async ({ claude = true, display = screen.display, nodeOptions = '' } = {}) => {
  const places = claude
    ? [path.dirname(claudeProgram()), ...pathFolders]
    : pathFolders.filter((place) => !hasClaude(place))
  // Later entries win over the inherited environment. WAYLAND_DISPLAY is cleared because a program
  // that finds it may open its window in the desktop session of the person running the tests
  // instead of on `DISPLAY`.
  const env = {
    ...process.env,
    ...model.claudeEnv(folder),
    DISPLAY: display,
    WAYLAND_DISPLAY: undefined,
    NODE_OPTIONS: nodeOptions,
    DBUS_SESSION_BUS_ADDRESS: undefined, // Otherwise the icon would appear in the panel of whoever runs the tests.
    PATH: places.join(path.delimiter),
  }
  const application = new StartedApplication(folder, env)
  // `folder` is reassigned before the next test, so the cleanup keeps its own copy.
  const home = folder
  // The order matters: processes that still write into the folder could make its removal fail.
  // `force` lets a second cleanup pass when a test started the application twice and the folder is
  // already gone.
  onTestFinished(async () => {
    application.killAll()
    await application.ended
    await rm(home, { recursive: true, force: true, maxRetries: 5 })
  })
  return application
}

/** Starts the application and opens its page, for tests that examine nothing else of the start. */
const open = async (options?: Parameters<typeof start>[0]) => {
  const application = await start(options)
  const page = await application.page()
  // Playwright gives up after 30 seconds by default. The limit is doubled because one wait here
  // can include starting the real agent program and a whole turn.
  page.setDefaultTimeout(60_000)
  return { application, page }
}

/**
 * `pressSequentially` focuses the box and sends the characters one by one, as a person types.
 * Enter then goes to whatever has the focus, which has to be that same box.
 */
const say = async (page: Page, text: string) => {
  await page.getByRole('textbox', { name: '메시지 입력' }).pressSequentially(text)
  await page.keyboard.press('Enter')
}

const chat = (page: Page) => page.getByRole('region', { name: '타모', exact: true })
/**
 * Asks the application for the conversation instead of reading the screen, so a test can compare
 * the texts exactly and in order. The script is a string because `pelmoria` exists only inside the
 * page.
 */
const messages = (page: Page) =>
  page.evaluate<string[]>(
    `pelmoria.call('zun.history', {}).then(({ messages }) => messages.map(({ text }) => text))`,
  )
const card = (page: Page) => page.getByRole('region', { name: /^승인 요청/ })
/**
 * Playwright accepts part of a name by default. `exact` keeps a short name such as '가게' from also
 * matching a longer one that contains it.
 */
const press = (place: Page | Locator, name: string) =>
  place.getByRole('button', { name, exact: true }).click()

test('a person talks, decides about files, stops a turn, and finds it all again after closing the window', async () => {
  const { application, page } = await open()
  // In this mode a file write stops at an approval card. The test that is killed in mid-turn sets
  // 'all' instead, and there the command runs without a card.
  await page.evaluate(`pelmoria.call('approval.setMode', { mode: 'ask' })`)
  await withFirstTurn(page, screen, () => say(page, '인사'))
  // The model sent `&excl;`, so the exclamation mark appears only if the page has decoded it.
  await page.getByText('안녕하세요!').waitFor()

  await say(page, '메모')
  // The turn still counts as running while its card waits for the person.
  await chat(page).getByText('일하는 중', { exact: true }).waitFor()
  await press(card(page), '고쳐서 올리기')
  // The person edits the whole tool input as JSON, so the path has to be filled in again along
  // with the new content.
  const edited = { file_path: path.join(documents, 'memo.txt'), content: '사람이 고친 글' }
  await card(page).getByRole('textbox', { name: '고칠 내용' }).fill(JSON.stringify(edited))
  await press(card(page), '고친 대로 올리기')
  await page.getByText('메모를 썼어요.').waitFor()
  expect(await readFile(edited.file_path, 'utf8')).toBe('사람이 고친 글')

  await say(page, '비밀')
  await press(card(page), '거절')
  await page.getByText('그럼 쓰지 않을게요.').waitFor()
  // The exact list shows that the refused secret.txt was not written and that the edit of memo.txt
  // left no second file behind.
  expect(await readdir(documents)).toEqual(['memo.txt'])

  await say(page, '길게')
  await press(page, '멈추기')
  await page.getByRole('button', { name: '멈추기' }).waitFor({ state: 'detached' })

  const said = await chat(page).innerText()
  screen.pressCloseButton('pelmoria')
  await vi.waitFor(() => expect(screen.shows('pelmoria')).toBe(false), 10_000)
  // Closing the window has not ended the first application. The second start finds it, brings its
  // window back and ends by itself with 0, so `page` still belongs to a living page and can be
  // compared with the text from before.
  expect(await (await start()).ended).toBe(0)
  await vi.waitFor(() => expect(screen.shows('pelmoria')).toBe(true), 10_000)
  expect(await chat(page).innerText()).toBe(said)

  expect(await application.end('SIGTERM')).toBe(0)
  // The browser's crash handlers end by themselves once they find it gone.
  await expect.poll(() => application.running()).toEqual([])
})

test('three side panels each run their own conversation and rail, and the assistant starts over', async () => {
  const { page } = await open()
  await page.evaluate(`pelmoria.call('approval.setMode', { mode: 'ask' })`)
  // Wait until the pop-up's new window has given the focus back. Losing the focus would end a drag.
  await withFirstTurn(page, screen, () => say(page, '인사'))
  await page.getByText('안녕하세요!').waitFor()

  const names = ['가게', '학교', '여행']
  const sidebar = page.getByRole('navigation', { name: '대화 목록' })
  await press(sidebar, '프로젝트')
  for (const name of names) {
    const dir = path.join(folder, name)
    await mkdir(dir)
    // `JSON.stringify` turns the path into a quoted string literal, since it is pasted into the
    // source of a script.
    await page.evaluate(`pelmoria.call('project.add', { dir: ${JSON.stringify(dir)} })
      .then(({ project }) => pelmoria.call('session.create', { projectId: project.id }))`)
    await press(sidebar, name)
    const row = sidebar.getByRole('listitem').locator('[draggable]')
    await dragBeside(row)
    // The second press folds the project again. `row` matches any draggable row in the list, so
    // the rows of one project must be gone before the next is opened, or the locator would match
    // more than one.
    await press(sidebar, name)
    await row.waitFor({ state: 'detached' })
  }

  const panel = (name: string) => page.getByRole('region', { name: `${name} · ` })
  const sayIn = async (name: string, text: string) => {
    await panel(name).getByPlaceholder('이 세션에서 답장하기…').fill(text)
    await page.keyboard.press('Enter')
  }
  // The three messages are sent without waiting for answers, so the turns overlap: '가게' hangs in
  // the long pause, '학교' waits for an approval and '여행' finishes. Each panel must then show its
  // own state and no other's.
  await sayIn('가게', '길게')
  await sayIn('학교', '비밀')
  await sayIn('여행', '인사')
  await panel('여행').getByText('안녕하세요!').waitFor()
  await panel('학교').getByText('승인 필요 1').waitFor()
  await press(panel('학교'), '거절')
  await panel('학교').getByText('그럼 쓰지 않을게요.').waitFor()
  await panel('가게').getByText('진행 1').waitFor()
  await press(panel('가게'), '멈추기')
  await panel('가게').getByText('진행 1').waitFor({ state: 'detached' })

  for (const name of names) {
    await press(panel(name), '도구 더 보기')
    await panel(name).getByRole('menuitem', { name: '정보' }).click()
  }
  // The rails are expected in the order in which the panels were opened. So rail 0 must name the
  // folder of '가게', rail 1 that of '학교' and rail 2 that of '여행'.
  for (const [at, name] of names.entries()) {
    await page.getByRole('complementary').nth(at).getByText(path.join(folder, name)).waitFor()
  }

  await press(chat(page), '새 대화')
  await chat(page).getByText('안녕하세요!').waitFor({ state: 'detached' })
  expect(await messages(page)).toEqual([])
  // Typed without a click, so it also shows that starting over puts the focus into the message
  // box. The line break sends the message.
  await page.keyboard.type('인사\n')
  await chat(page).getByText('안녕하세요!').waitFor()

  await page.evaluate(`pelmoria.call('project.list', {}).then(({ projects }) =>
    pelmoria.call('project.remove', { id: projects.find(({ name }) => name === '학교').id }))`)
  await panel('학교').waitFor({ state: 'detached' })
})

test('killed in the middle of a turn, it leaves nothing running, and the next start goes on', async () => {
  const killed = await open()
  await killed.page.evaluate(`pelmoria.call('approval.setMode', { mode: 'all' })`)
  await say(killed.page, '명령')
  // The file appears once the shell loop is really running. Its relative name resolves to the
  // agent's working folder, `pelmoria` inside the home.
  await vi.waitFor(() => access(path.join(folder, 'pelmoria', 'clock.txt')), 20_000)
  const said = await messages(killed.page)
  // SIGKILL cannot be caught, so the application gets no chance to end the agent or the command
  // itself.
  await killed.application.end('SIGKILL')

  const { application, page } = await open()
  await page.getByText('이어서 했어요.').waitFor()
  // The test says nothing after the restart. The message '이어서 해 줘' comes from the application, and
  // the model answers it because of the word '이어서'.
  expect(await messages(page)).toEqual([...said, '이어서 해 줘', '이어서 했어요.'])
  await expect.poll(() => killed.application.running()).toEqual([])
  expect(await application.end('SIGTERM')).toBe(0)
})

test('killed together with its browser, it still has the message that was being typed', async () => {
  const { application, page } = await open()
  await page.getByRole('textbox', { name: '메시지 입력' }).fill('쓰던 말')
  // The draft has to leave the page and be stored before everything is killed, and the test has no
  // sign to wait for, so it pauses for a fixed time.
  await new Promise((resolve) => setTimeout(resolve, 3000))
  application.killAll()
  await application.ended

  const next = await open()
  const box = next.page.getByRole('textbox', { name: '메시지 입력' })
  await expect.poll(() => box.inputValue()).toBe('쓰던 말')
  expect(await next.application.end('SIGTERM')).toBe(0)
})

test('an agent program or a folder that has gone is told in the conversation, and the message stays', async () => {
  const { application, page } = await open({ claude: false })
  // The message box appears only if no program is missing, so the stand-in was found.
  await page.getByRole('textbox', { name: '메시지 입력' }).waitFor()
  // Removed only after the start has found it, so the failure has to show when the turn begins.
  // The folder below is likewise deleted only once its project is open.
  application.removeTool('claude')
  await say(page, '거기 있어?')
  await page.getByText(/^Claude Code를 찾지 못했어요/).waitFor()
  expect(await messages(page)).toContain('거기 있어?')

  const dir = path.join(folder, '가게')
  await mkdir(dir)
  await page.evaluate(`pelmoria.call('project.add', { dir: ${JSON.stringify(dir)} })`)
  for (const name of ['나중에', '가게', '새 대화']) await press(page.getByRole('navigation'), name)
  await page.getByRole('region', { name: '가게', exact: true }).waitFor()
  await rm(dir, { recursive: true })
  await say(page, '무엇을 팔아?')
  await page.getByText(/^프로젝트 폴더를 찾을 수 없어요/).waitFor()
  await page.getByRole('main').getByText('무엇을 팔아?').waitFor()

  const unknown = page.evaluate(`pelmoria.call('nothing.here', {})`)
  await expect(unknown).rejects.toThrow('unknown method: nothing.here')
  expect(await application.end('SIGTERM')).toBe(0)
})

test('a damaged database is told in a window and left as it is, and does not keep the next start out', async () => {
  const before = await open()
  await say(before.page, '인사')
  await before.page.getByText('안녕하세요!').waitFor()
  await before.application.end('SIGTERM')

  const database = path.join(folder, 'data', 'engine.db')
  // The whole database is set aside for the last part of the test, where it replaces the damaged
  // one and the old conversation must be back.
  await rename(database, `${database}.whole`)
  await writeFile(database, 'no database')
  const damaged = await open()
  await damaged.page.getByText('pelmoria를 시작하지 못했어요').waitFor()
  await damaged.page.getByText(database).waitFor()
  await press(damaged.page, '닫기')
  expect(await damaged.application.ended).toBe(1)
  // The file must be byte for byte what the test wrote: neither repaired nor replaced by an empty
  // database.
  expect(await readFile(database, 'utf8')).toBe('no database')

  await rename(`${database}.whole`, database)
  const { page } = await open()
  await page.getByText('안녕하세요!').waitFor()
})

test.for(['idle', 'in a turn'])(
  'Ctrl+C ends it in order and without a word, however often: %s',
  async (state) => {
    const { application, page } = await open()
    await page.getByRole('textbox', { name: '메시지 입력' }).click()
    if (state === 'in a turn') {
      await say(page, '길게')
      await page.getByRole('button', { name: '멈추기' }).waitFor()
    }
    application.pressCtrlC()
    // Sends the signal again every 5 ms until the process has ended, so many arrive while it is
    // already shutting down. `finally` stops the timer even if the wait fails.
    const again = setInterval(() => application.end('SIGINT'), 5)
    const code = await application.ended.finally(() => clearInterval(again))
    // Takes out one notice, and only if it is the very first line. Anything else that was printed
    // fails the comparison with the empty string.
    const output = application.output.replace(/^.*ordinary app windows are used.*\n/, '')
    expect({ code, output }).toEqual({ code: 0, output: '' })
    await expect.poll(() => application.running()).toEqual([])
  },
)

test('a rejection that nobody handles is logged, and the application goes on', async () => {
  const fault = path.join(folder, 'fault.mjs')
  await writeFile(fault, `process.on('SIGUSR2', () => Promise.reject(new Error('stray')))`)
  // Through NODE_OPTIONS the module is loaded before the program's own code. It makes SIGUSR2
  // cause a rejection, so the test can trigger one from outside whenever it likes.
  const { application, page } = await open({ nodeOptions: `--import=${pathToFileURL(fault)}` })
  // Not awaited, because the application is meant to go on running after this signal.
  void application.end('SIGUSR2')
  await expect.poll(() => application.output).toContain('unhandled rejection Error: stray')
  await say(page, '인사')
  await page.getByText('안녕하세요!').waitFor()
})

test('without a display it says so and ends', async () => {
  const application = await start({ display: '' })
  expect(await application.ended).toBe(1)
  expect(application.output).toBe(
    '[pelmoria] pelmoria를 시작하지 못했어요\n\n창을 띄울 화면이 없으니 데스크톱 환경에서 pelmoria를 다시 시작해 주세요.\n',
  )
})

/** Clicks with the screen's own pointer. */
const click = async (target: Locator) => {
  await target.scrollIntoViewIfNeeded() // also waits until a chat that scrolls stands still
  screen.click(
    ...(await target.evaluate((element): [number, number] => {
      // Turns page coordinates into screen coordinates by counting the whole difference between
      // outer and inner size as frame on the left and at the top. With the window at 0,0, a bar 30
      // pixels high and an element at 100,200, the click lands at 140,245, a little inside the
      // element's corner.
      const { left, top } = element.getBoundingClientRect()
      return [screenX + outerWidth - innerWidth + left + 40, screenY + outerHeight - innerHeight + top + 15]
    })),
  )
}

test('the reload keys do nothing inside a card either', async () => {
  const { page } = await open()
  await withFirstTurn(page, screen, () => say(page, '입력칸'))
  await page.getByText('칸을 보여 드려요.').waitFor()
  const height = async () => (await foreignFrame(page).boundingBox())?.height
  await expect.poll(height).toBeLessThan(200)
  await click(foreignFrame(page))
  // The card gets the keyboard focus some time after the click, so type until it reacts.
  const heightAfterTyping = () => {
    screen.press('y')
    return height()
  }
  await expect.poll(heightAfterTyping).toBeGreaterThan(300)
  // 'z' enlarges the field only while its height is 400px. A reload by F5 or Ctrl+R would have put
  // it back to 60px, 'z' would then change nothing, and the height would stay below 600.
  screen.press('F5', 'ctrl+r', 'a', 'b', 'c', 'z')
  await expect.poll(height).toBeGreaterThan(600)
  expect(screen.shows('pelmoria')).toBe(true)
})

test('a hostile card gets neither the keys nor the message of the person, only one offer for a click', async () => {
  const { page } = await open()
  const box = page.getByRole('textbox', { name: '메시지 입력' })
  await withFirstTurn(page, screen, () => say(page, '카드'))
  await page.getByText('카드를 보여 드려요.').waitFor()
  // Check the card's height from outside. If the test ran a script in the frame, the browser would count that as a user
  // gesture.
  await expect.poll(async () => (await foreignFrame(page).boundingBox())?.height).toBeLessThan(240)

  await click(box)
  // Real keys, typed while the card grabs for the focus every 30 ms. The whole text must arrive as
  // one message, so not a single letter may land in the trap and no offer may slip in between.
  screen.type('my own words\n')
  await expect.poll(() => messages(page)).toContain('my own words')
  await page.getByRole('button', { name: '멈추기' }).waitFor({ state: 'detached' })

  await click(foreignFrame(page))
  // The number is open because the card counts its attempts from the moment it loads, and those
  // before the click were in vain.
  await expect.poll(() => box.inputValue()).toMatch(/^X\d+$/)
  const offer = await box.inputValue()
  screen.type(' and mine')
  // The card goes on offering while the person types. An unchanged number in front of the added
  // words shows that no second offer got through.
  await expect.poll(() => box.inputValue()).toBe(`${offer} and mine`)
})
