// The page in which the view of a tool server runs. It becomes that view, with no more of the web than its policy
// names; from then on the view itself talks to the chat.

import { answerHost } from './answer-host'
import { guardKeys } from './guard-keys'
import { hideBrowserMenu } from './hide-browser-menu'
import { reportActs } from './report-acts'

// Peer connections would get past every policy.
for (const name of Object.getOwnPropertyNames(globalThis)) {
  if (!/^(webkit|moz)?RTC/.test(name)) continue
  try {
    Reflect.deleteProperty(globalThis, name)
    Object.defineProperty(globalThis, name, { value: undefined, writable: false, configurable: false })
  } catch {
    // One that cannot be taken away must not keep the view from showing.
  }
}

answerHost()

const LEADING = /^\uFEFF?\s*(<!doctype[^>]*>)?/i

let written = false
addEventListener('message', ({ source, data }) => {
  if (written || source !== parent || data?.type !== 'pelmoria-app:render') return
  const { html, csp } = data
  // The policy stands in an attribute.
  if (typeof html !== 'string' || typeof csp !== 'string' || /["<>]/.test(csp)) return
  written = true
  document.open()
  reportActs()
  guardKeys()
  hideBrowserMenu()
  document.write(
    `<!doctype html><meta http-equiv="Content-Security-Policy" content="${csp}">${html.replace(LEADING, '')}`,
  )
  document.close()
})

// Not earlier: the chat knows by the number of loads when the view has gone elsewhere, and this page's own is one.
addEventListener('load', () => parent.postMessage({ source: 'pelmoria-app', type: 'ready' }, '*'), {
  once: true,
})
