import type { BrowserState, ShellBrowser } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

/** Uses the answer of a request as the new state. A failed or refused request changes nothing. */
type ApplyAnswer = (answer: Promise<BrowserState | null>) => void

/**
 * The state of the conversation's browser, which gets a first tab if it has none. Null until the shell has answered.
 */
export const useBrowserState = (browser: ShellBrowser, key: string): [BrowserState | null, ApplyAnswer] => {
  const [state, setState] = useState<BrowserState | null>(null)
  useEffect(() => {
    browser.open(key).then(setState, console.error)
    return browser.onState((pushed) => pushed.sessionKey === key && setState(pushed))
  }, [browser, key])
  return [state, (answer) => void answer.then((next) => next && setState(next), console.error)]
}
