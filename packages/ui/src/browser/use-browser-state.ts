import type { BrowserState, ShellBrowser } from '@pelmoria/contract'
import { useEffect, useState } from 'react'

/** Takes the answer of a request as the state. A failed or refused one changes nothing. */
type Take = (answer: Promise<BrowserState | null>) => void

/** The conversation's browser, which gets its first tab now if it has none. Null until the shell has answered. */
export const useBrowserState = (browser: ShellBrowser, key: string): [BrowserState | null, Take] => {
  const [state, setState] = useState<BrowserState | null>(null)
  useEffect(() => {
    browser.open(key).then(setState, console.error)
    return browser.onState((pushed) => pushed.sessionKey === key && setState(pushed))
  }, [browser, key])
  return [state, (answer) => void answer.then((next) => next && setState(next), console.error)]
}
