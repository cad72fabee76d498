/*
 * Runs the started application in a temporary home folder of its own, up to the point where the
 * slides tab is open. The caller gets the page, the assistant's folder and a function that must be
 * called at the end to stop everything and delete the home.
 */
import { mkdirSync, mkdtempSync, realpathSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Script } from '@pelmoria/stand-ins/model'
import { startWithAgent } from './agent-application'

/**
 * Starts the application with the slides tab open beside the assistant. `prepare` gets the assistant's folder. Programs
 * in "bin" beside that folder are found before the system's.
 */
export const openSlidesApplication = async (
  prepare: (cwd: string) => Script,
  options?: Parameters<typeof startWithAgent>[2],
) => {
  // Resolves symbolic links in the temporary path, so that it equals the path a program reports as
  // its working folder.
  const home = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-')))
  const cwd = path.join(home, 'pelmoria')
  const programs = path.join(home, 'bin')
  for (const folder of [cwd, programs]) mkdirSync(folder)
  const { application, ...started } = await startWithAgent(home, prepare(cwd), { ...options, programs })
  const close = async () => {
    // The application ends first, since it could still write into the folder during the removal.
    await started.close()
    await rm(home, { recursive: true, force: true, maxRetries: 5 })
  }
  try {
    const page = await application.page()
    page.setDefaultTimeout(60_000)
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
    // The caller never receives `close` if a step above fails, so the cleanup has to happen here.
    await close()
    throw error
  }
}
