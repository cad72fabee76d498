// The page that runs the view of a tool server. It replaces itself with that view, whose policy names the only web
// addresses it may use. From then on the view itself exchanges messages with the chat.

import { guardKeys } from './guard-keys'
import { hideBrowserMenu } from './hide-browser-menu'
import { host, postToHost } from './host'
import { reportActs } from './report-acts'

// WebRTC connections ignore the content security policy, so remove them.
for (const name of Object.getOwnPropertyNames(globalThis)) {
  if (!/^(webkit|moz)?RTC/.test(name)) continue
  try {
    Reflect.deleteProperty(globalThis, name)
    Object.defineProperty(globalThis, name, { value: undefined, writable: false, configurable: false })
  } catch {
    // A property that cannot be deleted must not stop the view.
  }
}

/**
 * Views post their messages to `parent`, and accept only those whose source is `parent`. The chat reads only our port,
 * so this replaces `parent` with an object that sends over it.
 */
const replaceParent = () => {
  // The chat recognises this page's "ready" message by its field `source`. Remove that field, or the view could repeat
  // the message, and the chat would send the whole document each time.
  const substitute = { postMessage: (message: object) => postToHost({ ...message, source: undefined }) }
  const { get } = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'source') as { get(): unknown }
  Object.defineProperty(MessageEvent.prototype, 'source', {
    get() {
      const source = get.call(this)
      return source === host ? substitute : source
    },
  })
  Object.assign(window, { parent: substitute })
}

const LEADING = /^\uFEFF?\s*(<!doctype[^>]*>)?/i

let written = false
addEventListener('message', ({ source, data }) => {
  if (written || source !== host || data?.type !== 'pelmoria-app:render') return
  const { html, csp } = data
  // The policy is inserted into an HTML attribute, so it must not contain these characters.
  if (typeof html !== 'string' || typeof csp !== 'string' || /["<>]/.test(csp)) return
  written = true
  replaceParent()
  document.open()
  reportActs()
  guardKeys()
  hideBrowserMenu()
  document.write(
    `<!doctype html><meta http-equiv="Content-Security-Policy" content="${csp}">${html.replace(LEADING, '')}`,
  )
  document.close()
})

// Send "ready" only after this page has loaded. The chat counts the frame's load events, and takes an unexpected one as
// a sign that the view has navigated away.
addEventListener('load', () => postToHost({ source: 'pelmoria-app', type: 'ready' }), { once: true })
