import { mkdirSync, mkdtempSync, realpathSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { type Script, startModelServer } from '@pelmoria/stand-ins/model'
import { StartedApplication } from './started-application'
import { VirtualScreen } from './virtual-screen'

interface Options {
  env?: NodeJS.ProcessEnv
  browserFlags?: string
}

/**
 * The started application with the slides tab open beside the assistant, whose folder `prepare` is given.
 * Programs in "bin" beside that folder come before the system's.
 */
export const openSlidesApplication = async (
  prepare: (cwd: string) => Script,
  { env, browserFlags }: Options = {},
) => {
  const home = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-')))
  const cwd = path.join(home, 'pelmoria')
  const programs = path.join(home, 'bin')
  for (const folder of [cwd, programs]) mkdirSync(folder)
  const [screen, model] = await Promise.all([VirtualScreen.open(), startModelServer(prepare(cwd))])
  const application = new StartedApplication(
    home,
    {
      ...model.claudeEnv(home),
      HOME: home,
      LANG: 'C.UTF-8',
      DISPLAY: screen.display,
      PATH: `${programs}:${path.dirname(claudeProgram())}:${process.env.PATH}`,
      ...env,
    },
    { browserFlags },
  )
  const close = async () => {
    await application.end('SIGTERM')
    application.killAll()
    screen.close()
    await model.close()
    await rm(home, { recursive: true, force: true, maxRetries: 5 })
  }
  try {
    const page = await application.page()
    page.setDefaultTimeout(45_000)
    await page.getByRole('textbox', { name: '메시지 입력' }).waitFor()
    await page.evaluate(`pelmoria.call('apps.install', { id: 'slides' })`)
    await page.getByRole('tab', { name: '슬라이드' }).click()
    return {
      cwd,
      page,
      close,
      button: (name: string | RegExp) => page.getByRole('button', { name, exact: true }),
    }
  } catch (error) {
    await close()
    throw error
  }
}
