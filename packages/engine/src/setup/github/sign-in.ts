import { toolCommand, withoutAppSecrets } from '../../agents'
import { collectOutput, startStoppable } from '../../process'
import { ghEnvironment } from './gh-environment'
import { GH_COPY } from './texts'

interface SignIn {
  host: string
  /** The web page on which the person enters the code. */
  page: string
  openUrl(url: string): unknown
  /** Ends the sign-in early. */
  signal: AbortSignal
}

const CODE = /one-time code:?\s+\(?([A-Z0-9]{4}-[A-Z0-9]{4})\)?/i

/**
 * Starts the sign-in of the GitHub program. Resolves as soon as the person's code is known. `done` is called at the
 * end, with whether it succeeded.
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
        // `true` is the command that does nothing: we open the page ourselves, so the GitHub program must not.
        env: { ...withoutAppSecrets(ghEnvironment()), GH_BROWSER: 'true', BROWSER: 'true' },
        stdio: 'pipe',
        signal,
      },
    )
    const output = collectOutput(child)
    let shown = false
    const readCode = () => {
      const code = CODE.exec(`${output.stdout}\n${output.stderr}`)?.[1]
      if (shown || !code) return
      shown = true
      child?.stdin?.write('\n') // The program waits for Enter here.
      Promise.resolve(openUrl(page)).catch(() => {}) // If this fails, the person still gets the address.
      resolve({ code, url: page })
    }
    child?.stdout?.on('data', readCode)
    child?.stderr?.on('data', readCode)
    child?.stdin?.on('error', () => {}) // The program ended without reading its input.
    void ended.then(({ code, error }) => {
      if (!shown) reject(new Error([GH_COPY.loginFailed, error?.message].filter(Boolean).join(': ')))
      if (!signal.aborted) done(code === 0)
    })
  })
