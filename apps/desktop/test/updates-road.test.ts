// A packaged release, unpacked and started by its launcher, with the real agent program and a feed over https.
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { UpdateStatus } from '@pelmoria/contract'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { type ModelServer, startModelServer } from '@pelmoria/stand-ins/model'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, vi } from 'vitest'
import { DESKTOP_NEEDS, startLinuxDesktop } from './support/linux-desktop'
import { FEED_NEEDS, ReleaseFeed } from './support/release-feed'
import { APPLICATION_NEEDS, StartedApplication } from './support/started-application'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

/**
 * Each test takes a fresh PC from `newPc`, starts the release there and drives its page until
 * another version has taken over or the old one has survived an interruption. The feed, the screen
 * and the model are opened once and shared, so `newPc` first resets the feed's `tamper` hook,
 * through which tests alter what is served. The model holds every turn open until a file appears
 * in the PC's home, which lets a test decide when the application becomes idle. The update log and
 * the folder of versions show what the updater did behind the page.
 */
const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS, ...DESKTOP_NEEDS, ...FEED_NEEDS)

let published: string
let feed: ReleaseFeed
let screen: VirtualScreen
let model: ModelServer

beforeAll(async () => {
  published = mkdtempSync(path.join(tmpdir(), 'pelmoria-feed-'))
  feed = new ReleaseFeed(published)
  await feed.open()
  for (const version of ['1.0.0', '1.0.1']) await feed.publish(version)
  screen = await VirtualScreen.open()
  // The first request of a turn is answered with a command that loops until `go-on` exists. Once
  // its result comes back, the model ends the turn with a sentence.
  const wait = { tool: 'Bash', input: { command: 'until [ -e ~/go-on ]; do sleep 0.1; done' } }
  model = await startModelServer(({ results }) => (results.length === 0 ? wait : '다 했어요.'))
})

afterAll(async () => {
  // If `beforeAll` failed halfway, the later ones were not opened, and the cleanup must still get
  // to the end.
  feed?.close()
  screen?.close()
  await model?.close()
  rmSync(published, { recursive: true, force: true })
})

/** A PC with version 1.0.0. */
const newPc = (desktop: NodeJS.ProcessEnv = {}) => {
  feed.tamper = (_, bytes) => bytes
  const home = mkdtempSync(path.join(tmpdir(), 'pelmoria-'))
  // The helpers of a killed browser still write for a moment. Unlike `rmSync`, each retry also removes their new files.
  onTestFinished(() => rm(home, { recursive: true, force: true, maxRetries: 10 }))
  // The folder name has a space and Korean letters, so the launcher and the updater must cope with
  // both in their paths.
  const launcher = feed.install('1.0.0', path.join(home, '내 프로그램'))
  const installation = path.dirname(launcher)
  // Stands first in `PATH`, so a program that a test writes here is found before the system's own.
  const programs = path.join(home, 'programs')
  mkdirSync(programs)

  // Another launcher can be passed in to start a second release with the same home and
  // environment.
  const launch = (script = launcher) => {
    const env = {
      ...model.claudeEnv(home),
      ...desktop,
      PATH: [programs, path.dirname(claudeProgram()), process.env.PATH].join(path.delimiter),
      DISPLAY: screen.display,
      NODE_EXTRA_CA_CERTS: feed.certificate,
      npm_config_registry: feed.url, // has no packages
    }
    const application = new StartedApplication(home, env, { launcher: script })
    // Vitest runs these callbacks in reverse order, so the processes are gone before the home
    // folder is removed.
    onTestFinished(() => kill(application))
    return application
  }
  const start = async () => {
    const application = launch()
    return { application, page: await waitUntilStarted(await application.page()) }
  }
  return {
    home,
    installation,
    programs,
    launch,
    start,
    // The file stays, so later turns on this PC would end at once.
    letTurnEnd: () => writeFileSync(path.join(home, 'go-on'), ''),
    versions: () => readdirSync(path.join(installation, 'versions')),
    log: () => readFileSync(path.join(home, 'data/logs/update.log'), 'utf8'),
  }
}

const kill = async (application: StartedApplication) => {
  // Kills again on each attempt, because a process may have started another one in the meantime.
  await vi.waitUntil(() => {
    application.killAll()
    return application.running().length === 0
  }, 20_000)
}

const status = (page: Page) => page.evaluate<UpdateStatus>('pelmoriaShell.updates.status()')
const check = (page: Page) => page.evaluate<UpdateStatus>('pelmoriaShell.updates.check()')
/** Starts a check without waiting for it, for tests that interrupt it. */
const beginCheck = (page: Page) => page.evaluate('void pelmoriaShell.updates.check()')

/** The page, once the whole application has started. */
const waitUntilStarted = async (page: Page) => {
  page.setDefaultTimeout(60_000)
  await page.getByRole('textbox', { name: '메시지 입력' }).waitFor()
  // Asking can still fail shortly after the text field appears, so it is repeated until the
  // updater gives an answer.
  await vi.waitFor(() => status(page), 30_000)
  return page
}

const beginTurn = async (page: Page) => {
  // Counted before sending, so that an increase means this message has reached the model. From
  // then on the turn is held open.
  const asked = model.requests.length
  await page.getByRole('textbox', { name: '메시지 입력' }).fill('오래 걸리는 일')
  await page.keyboard.press('Enter')
  await vi.waitUntil(() => model.requests.length > asked, 30_000)
}

test('1.0.0 finds 1.0.1, waits for the running turn, and comes back as 1.0.1 with its conversation, as hidden as it was', async () => {
  const desktop = await startLinuxDesktop()
  onTestFinished(() => desktop.close())
  await desktop.addPanel()
  const pc = newPc(desktop.env)
  const { application, page } = await pc.start()
  await beginTurn(page)
  await page.getByRole('textbox', { name: '메시지 입력' }).fill('아직 쓰던 말')
  await page
    .getByRole('navigation')
    .getByRole('button', { name: /설정|계정/ })
    .last()
    .click()
  await page.getByText('지금 버전 1.0.0').waitFor()
  await page.getByRole('button', { name: '업데이트 확인' }).click()
  await page.getByText('새 버전 1.0.1이(가) 준비됐어요 — 일이 없을 때 알아서 바뀌어요').waitFor()
  // The update is ready, but the running turn holds it back.
  expect(pc.log()).not.toContain('installing')

  // Closing the window hides it and leaves the application running, and the new version must take
  // over this hidden state.
  screen.pressCloseButton('pelmoria')
  await expect.poll(() => screen.shows('pelmoria')).toBe(false)
  pc.letTurnEnd()
  const next = await waitUntilStarted(await application.successorPage())
  await expect.poll(() => screen.shows('pelmoria')).toBe(false) // hidden as soon as it is there
  await next.getByText('오래 걸리는 일').waitFor()
  await next.getByText('다 했어요.').waitFor()
  expect(await next.getByRole('textbox', { name: '메시지 입력' }).inputValue()).toBe('아직 쓰던 말')
  expect(await check(next)).toMatchObject({ version: '1.0.1', state: 'latest' })
  expect(pc.log()).toContain('installing (idle)')
  expect(existsSync(path.join(pc.home, 'data/update-attempt.json'))).toBe(false)
  // The agent's plugin must come from the new version's folder too, and not from the one that was
  // running before.
  const { dir } = await next.evaluate<{ dir: string }>(`pelmoria.call('harness.status', {})`)
  expect(dir).toContain('versions/1.0.1/resources/plugins/pelmoria')
  // A second start finds the application running, ends with 0 and makes the hidden window appear.
  expect(await pc.launch().ended).toBe(0)
  await expect.poll(() => screen.shows('pelmoria')).toBe(true)
})

test('a changed manifest or archive, and a kill at any step, leave a version that starts', async () => {
  const pc = newPc()
  let { application, page } = await pc.start()
  // The status must be exactly the version and `idle`, so nothing of the interrupted update may be
  // left in it. Both variables are replaced, so the steps below act on the new process.
  const killAndStart = async (version: string) => {
    await kill(application)
    ;({ application, page } = await pc.start())
    expect(await status(page)).toEqual({ version, state: 'idle' })
  }
  // Changes the archive alone; the manifest passes unaltered, so the updater gets as far as the
  // download.
  const tamperWithArchive = (change: (bytes: Buffer) => Buffer) => {
    feed.tamper = (name, bytes) => (name.endsWith('.gz') ? change(bytes) : bytes)
  }

  feed.tamper = (_, bytes) => Buffer.from(String(bytes).replace('1.0.1', '1.0.2'))
  expect((await check(page)).message).toBe('update manifest: signature or shape does not check out')
  // Ten bytes are overwritten and the length stays the same, so comparing sizes would not reveal
  // it.
  tamperWithArchive((bytes) => bytes.fill(0, 4000, 4010))
  expect((await check(page)).message).toBe('update download: the file does not match the manifest')
  expect(pc.versions()).toEqual(['1.0.0'])

  // Killed while it downloads.
  tamperWithArchive((bytes) => bytes.subarray(0, bytes.length / 2))
  await beginCheck(page)
  // With half of the archive served, the progress can pass 40 percent but cannot complete.
  await expect.poll(async () => (await status(page)).percent).toBeGreaterThan(40)
  await killAndStart('1.0.0')

  // Killed while it unpacks.
  tamperWithArchive((bytes) => bytes)
  const tar = path.join(pc.programs, 'tar')
  writeFileSync(tar, '#!/bin/sh\nmkdir -p pelmoria/versions/1.0.1; rm "$0"; sleep 600\n', { mode: 0o700 })
  await beginCheck(page)
  await expect.poll(() => existsSync(tar)).toBe(false)
  await killAndStart('1.0.0')

  // Killed while it waits for a turn to end. After the restart the turn resumes before the updater starts, so the
  // update waits again.
  await beginTurn(page)
  expect((await check(page)).state).toBe('ready')
  await killAndStart('1.0.0')
  // This PC's turn is never allowed to end, so the update is found ready again but must not
  // install.
  expect((await check(page)).state).toBe('ready')
  expect(pc.log()).not.toContain('installing')

  // Killed after the new version was put in place, before the restart.
  await new Promise<void>((resolve) => {
    // Watching begins before the click, or the change of `current` could be missed. The kill
    // follows as soon as that entry changes.
    const watcher = watch(pc.installation, (_, name) => name === 'current' && resolve())
    onTestFinished(() => watcher.close())
    void page
      .getByRole('button', { name: '지금 다시 시작' })
      .click()
      .catch(() => {}) // The window may close first.
  })
  await killAndStart('1.0.1')
  // The old version is still on disk after the switch.
  expect(pc.versions()).toEqual(['1.0.0', '1.0.1'])
})

test('a newer release that the person starts takes the place of the running one', async () => {
  const pc = newPc()
  const { application } = await pc.start()
  // The newer release lies in another folder but uses the same home, which is how it meets the
  // running one. Its launcher ends with 0, and the page that follows belongs to 1.0.1.
  expect(await pc.launch(feed.install('1.0.1', path.join(pc.home, 'newer'))).ended).toBe(0)
  const next = await waitUntilStarted(await application.successorPage())
  expect((await status(next)).version).toBe('1.0.1')
  expect(pc.log()).toContain('handing over 1.0.0')
})
