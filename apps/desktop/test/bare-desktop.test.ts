// The application on a desktop without a tray, a folder chooser and a locale.
import { mkdir, mkdtemp, readdir, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect, onTestFinished } from 'vitest'
import { APPLICATION_NEEDS, StartedApplication } from './support/started-application'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

/** Returns a PATH with the system's programs, in which no folder chooser works. */
const pathWithoutChoosers = async (folder: string): Promise<string> => {
  const bin = path.join(folder, '.bin')
  await mkdir(bin)
  // The other programs stay available through links, since the application may need them.
  // `kdialog` is missing altogether, while `zenity` is found and fails, so both ways of having no
  // chooser occur.
  const names = (await readdir('/usr/bin')).filter((name) => !['zenity', 'kdialog'].includes(name))
  await Promise.all(names.map((name) => symlink(path.join('/usr/bin', name), path.join(bin, name))))
  // `zenity` exits with this code when the locale has no Korean letters.
  await writeFile(path.join(bin, 'zenity'), '#!/bin/sh\nexit 255\n', { mode: 0o700 })
  return bin
}

test('a project is added from our own folder list, and the window quits the application', async () => {
  // The folder for temporary files may itself be a link. The path is resolved here because the
  // test later compares it with the one that the dialog shows.
  const home = await realpath(await mkdtemp(path.join(tmpdir(), 'pelmoria-bare-')))
  await mkdir(path.join(home, 'pelmoria', '가게'), { recursive: true })
  const screen = await VirtualScreen.open()
  const application = new StartedApplication(home, {
    HOME: home,
    DISPLAY: screen.display,
    PATH: await pathWithoutChoosers(home),
  })
  // The order matters: the programs are killed and have ended before their screen closes and their
  // home is removed. The retries help when files in the home are still being written or released.
  onTestFinished(async () => {
    application.killAll()
    await application.ended
    screen.close()
    await rm(home, { recursive: true, force: true, maxRetries: 5 })
  })
  const page = await application.page()
  const dialog = page.getByRole('dialog', { name: '폴더 선택' })
  const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click()
  const openList = async () => {
    await page.getByRole('button', { name: '프로젝트 추가' }).click()
    await page.getByRole('menuitem').first().click()
    // The list opens in a folder without folders of its own. Waiting for that text makes sure that
    // it has been read before the next step.
    await dialog.getByText('이 안에는 폴더가 없어요').waitFor()
  }

  await openList()
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })

  await openList()
  // A path that does not exist is refused inside the dialog, which stays open. The list keeps its
  // place too, as the parent folder from there still leads to `가게`.
  await dialog.getByRole('textbox').fill('/없는 곳')
  await press('이 폴더 선택')
  await dialog.getByText('이 폴더를 열 수 없어요.').waitFor()
  await press('상위 폴더')
  await press('가게')
  await dialog.getByText('이 안에는 폴더가 없어요').waitFor()
  await press('새 폴더')
  // The line break presses Enter, which creates the folder and enters it, as the path in the box
  // then shows.
  await page.keyboard.type('장부\n')
  const dir = path.join(home, 'pelmoria', '가게', '장부')
  await expect.poll(() => dialog.getByRole('textbox', { name: '폴더 위치' }).inputValue()).toBe(dir)
  await press('새 폴더')
  // This name is not confirmed with Enter. Choosing the folder has to create it first and then add
  // it, so the project is called `1월` and not `장부`.
  await page.keyboard.type('1월')
  await press('이 폴더 선택')
  await page.getByRole('region', { name: '1월', exact: true }).waitFor()

  const orders = path.join(home, '주문.txt')
  await writeFile(orders, '식빵 두 개')
  await page.locator('input[type=file]').first().setInputFiles(orders)
  await page.getByText('주문.txt').waitFor()

  // A meeting is started first, so that the application is asked to quit with something under way.
  // Cancelling must leave it running, since the same button is pressed again.
  await page.evaluate("pelmoria.call('apps.install', { id: 'meeting' })")
  await page.evaluate("pelmoria.call('meeting.start', { source: 'mic' })")
  const quit = page.getByRole('button', { name: '끝내기', exact: true })
  const question = page.getByRole('dialog', { name: 'pelmoria를 끝낼까요?' })
  await quit.click()
  await question.getByRole('button', { name: '취소' }).click()
  await quit.click()
  // The page disappears with this click, so the test must not wait for anything in it. The proof
  // is the exit code: 0 means that the application ended by itself and was not killed.
  await question.getByRole('button', { name: '끝내기' }).click({ noWaitAfter: true })
  expect(await application.ended).toBe(0)
})
