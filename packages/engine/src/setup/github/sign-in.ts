import { toolCommand, withoutAppSecrets } from '../../agents'
import { collectOutput, startStoppable } from '../../process'
import { ghEnvironment } from './gh-environment'
import { GH_COPY } from './texts'

interface SignIn {
  host: string
  /** Where the person enters the code. */
  page: string
  openUrl(url: string): unknown
  /** Ends it early. */
  signal: AbortSignal
}

const CODE = /one-time code:?\s+\(?([A-Z0-9]{4}-[A-Z0-9]{4})\)?/i

/**
 * Starts the sign-in of the GitHub program. It answers as soon as the person's code is known; `done` hears whether they
 * went through with it.
 */
export const signIn = (
  { host, page, openUrl, signal }: SignIn,
  done: (ok: boolean) => void,
): Promise<{ code: string; url: string }> =>
  new Promise((resolve, reject) => {
    const { child, ended } = startStoppable(
      toolCommand('gh'),
      ['auth', 'login', '--hostname', host, '--git-protocol', 'https', '--web'],
      {
        // The program itself must open no browser.
        env: { ...withoutAppSecrets(ghEnvironment()), GH_BROWSER: 'true', BROWSER: 'true' },
        stdio: 'pipe',
        signal,
      },
    )
    const output = collectOutput(child)
    let shown = false
    const look = () => {
      const code = CODE.exec(`${output.stdout}\n${output.stderr}`)?.[1]
      if (shown || !code) return
      shown = true
      child?.stdin?.write('\n') // It waits for Enter before it goes on.
      Promise.resolve(openUrl(page)).catch(() => {}) // the answer names the page too
      resolve({ code, url: page })
    }
    child?.stdout?.on('data', look)
    child?.stderr?.on('data', look)
    child?.stdin?.on('error', () => {}) // It has ended without reading.
    void ended.then(({ code, error }) => {
      if (!shown) reject(new Error([GH_COPY.loginFailed, error?.message].filter(Boolean).join(': ')))
      if (!signal.aborted) done(code === 0)
    })
  })
