// The page that runs one mod. It shows the first view that the chat sends, and passes later data on to the mod.

import { guardKeys } from './guard-keys'
import { hideBrowserMenu } from './hide-browser-menu'
import { host, postToHost } from './host'
import { raiseSubmits } from './raise-submits'
import { reportActs } from './report-acts'
import { sealPage } from './seal-page'
import { appendScript, failureLine, type ViewMessage, writeView } from './write-view'

const TEXT_MAX = 2000
const NOTIFY_MAX = 500

sealPage()

const post = (message: object) => postToHost({ source: 'pelmoria-mod', ...message })
const showFailure = failureLine('이 모드의 일부가 동작하지 않았어요: ')

type Listener = (data: object) => void
const listeners: Listener[] = []
let data: object | null = null

const deliver = (listener: Listener) => {
  try {
    if (data) listener(data)
  } catch (error) {
    showFailure(error instanceof Error ? error.message : String(error))
  }
}

Object.defineProperty(globalThis, 'pelmoria', {
  value: Object.freeze({
    send: (text: unknown) => post({ type: 'send', text: String(text).slice(0, TEXT_MAX) }),
    open: (target: unknown) => post({ type: 'open', target: String(target).slice(0, TEXT_MAX) }),
    notify: (text: unknown) => post({ type: 'notify', text: String(text).slice(0, NOTIFY_MAX) }),
    onData(listener: Listener) {
      if (typeof listener !== 'function') return
      listeners.push(listener)
      deliver(listener)
    },
    get data() {
      return data
    },
  }),
})

addEventListener('error', ({ message }) => showFailure(message))

// Following a link would replace the mod. Instead, the chat asks the person whether to open it.
addEventListener('click', (event) => {
  const href = event.target instanceof Element ? event.target.closest('a')?.getAttribute('href') : undefined
  if (typeof href !== 'string' || href.startsWith('#') || event.defaultPrevented) return
  event.preventDefault()
  post({ type: 'open', target: href })
})

const render = (view: ViewMessage & { place?: unknown }) => {
  const { place } = view
  if (place === 'band' || place === 'chip' || place === 'toast')
    document.documentElement.dataset.place = place
  writeView(view, 'mod')
  // The browser does not run scripts in inserted markup, but it runs a copy of each.
  for (const script of document.body.querySelectorAll('script')) {
    script.replaceWith(Object.assign(document.createElement('script'), { text: script.textContent }))
  }
  appendScript(view.js)
}

let rendered = false
addEventListener('message', ({ source, data: message }) => {
  if (source !== host) return
  if (message?.type === 'pelmoria-mod:data') {
    data = typeof message.data === 'object' && message.data !== null ? message.data : {}
    for (const listener of [...listeners]) deliver(listener)
  } else if (message?.type === 'pelmoria-mod:render' && !rendered) {
    rendered = true
    render(message)
  }
})

reportActs()
guardKeys()
hideBrowserMenu()
raiseSubmits()
// Send "ready" only after this page has loaded. The application takes a second load event of the frame as a sign that
// the mod has navigated away.
addEventListener('load', () => post({ type: 'ready' }), { once: true })
