import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { vi } from 'vitest'
import { createDesktopPlatform, type WindowOptions } from '../../src/main/platform'
import { ChromiumHost, type PageTarget } from '../../src/main/platform/chromium/chromium-host'
import { DebuggedBrowser, type WindowMode } from './debugged-browser'

interface Options {
  env?: NodeJS.ProcessEnv
  /** "plain" turns off the browser's isolated apps, so windows are ordinary app windows. */
  mode?: WindowMode
  /** Uses the folder of an earlier start again. */
  reuse?: string
}

/** Creates the platform on the real browser, with a folder of its own and these pages. It is not started yet. */
export const realPlatform = async (pages: Record<string, string>, { env, mode, reuse }: Options) => {
  const folder = reuse ?? (await mkdtemp(path.join(tmpdir(), 'pelmoria-platform-')))
  await mkdir(path.join(folder, 'pages'), { recursive: true })
  for (const [name, text] of Object.entries(pages)) await writeFile(path.join(folder, 'pages', name), text)
  const launch = vi.spyOn(ChromiumHost.prototype, 'launch')
  const exit = vi.fn()
  const browser = new DebuggedBrowser(folder, mode)
  const platform = createDesktopPlatform(
    {
      name: 'pelmoria',
      version: '1.2.3',
      packaged: false,
      data: path.join(folder, 'data'),
      resources: folder,
      pages: path.join(folder, 'pages'),
      icon: await readFile(new URL('../../src/main/icons/icon.png', import.meta.url)),
      bridge: (channels) => Object.assign(globalThis, { test: channels }),
    },
    // Otherwise the browser would add the app to the desktop menu of whoever runs the tests.
    {
      env: {
        ...process.env,
        XDG_DATA_HOME: path.join(folder, 'share'),
        PELMORIA_BROWSER: browser.program,
        DBUS_SESSION_BUS_ADDRESS: undefined,
        ...env,
      },
      exit,
    },
  )
  const lastPage = (): PageTarget => launch.mock.settledResults.at(-1)?.value

  return {
    platform,
    browser,
    folder,
    exit,
    lastPage,
    host: () => launch.mock.contexts.at(-1) as ChromiumHost,
    /** Opens a window and waits until it has loaded. `run` runs a script in its page. */
    open: async (options: Partial<WindowOptions>) => {
      const standard = {
        page: 'index.html',
        title: 'pelmoria',
        width: 900,
        height: 600,
        background: '#ffffff',
      }
      const window = await platform.openWindow({ ...standard, ...options })
      await window.loaded
      const { session } = lastPage()
      const run = async (expression: string): Promise<unknown> => {
        const asked = { expression, awaitPromise: true, returnByValue: true, userGesture: true }
        const { result, exceptionDetails } = await session.send('Runtime.evaluate', asked)
        if (exceptionDetails) throw new Error(exceptionDetails.exception?.description)
        return result.value
      }
      return { window, session, run }
    },
    remove: async () => {
      await platform.quit()
      await rm(folder, { recursive: true, force: true, maxRetries: 3 })
    },
  }
}

export type RealPlatform = Awaited<ReturnType<typeof realPlatform>>
