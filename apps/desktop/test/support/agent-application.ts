import path from 'node:path'
import { claudeProgram } from '@pelmoria/stand-ins/claude-program'
import { type Script, startModelServer } from '@pelmoria/stand-ins/model'
import { onTestFinished } from 'vitest'
import { type ApplicationOptions, StartedApplication } from './started-application'
import { VirtualScreen } from './virtual-screen'

interface Options extends ApplicationOptions {
  env?: NodeJS.ProcessEnv
  /** A folder whose programs are found before all others. */
  programs?: string
  /** Default: a new virtual screen. */
  screen?: VirtualScreen
}

/** Starts the application on a screen, with the real Claude program and a scripted model. */
export const startWithAgent = async (
  home: string,
  script: Script,
  { env, programs, screen: opened, ...options }: Options = {},
) => {
  const [screen, model] = await Promise.all([opened ?? VirtualScreen.open(), startModelServer(script)])
  const folders = [programs, path.dirname(claudeProgram()), process.env.PATH]
  const application = new StartedApplication(
    home,
    {
      ...model.claudeEnv(home),
      HOME: home,
      LANG: 'C.UTF-8',
      DISPLAY: screen.display,
      PATH: folders.filter(Boolean).join(path.delimiter),
      ...env,
    },
    options,
  )
  const close = async () => {
    await application.end('SIGTERM')
    application.killAll()
    screen.close()
    await model.close()
  }
  return { application, screen, model, close }
}

/** Like `startWithAgent`, but also returns the page, and closes everything after the test. */
export const openWithAgent = async (...parameters: Parameters<typeof startWithAgent>) => {
  const { close, ...started } = await startWithAgent(...parameters)
  onTestFinished(close)
  const page = await started.application.page()
  page.setDefaultTimeout(60_000)
  return {
    ...started,
    page,
    button: (name: string | RegExp) => page.getByRole('button', { name, exact: true }),
  }
}
