// The page that runs one card: the first one that the chat's window sends. From the card, the chat accepts only its
// height and text for the message box.

import { guardKeys } from './guard-keys'
import { hideBrowserMenu } from './hide-browser-menu'
import { host, postToHost } from './host'
import { raiseSubmits } from './raise-submits'
import { reportActs } from './report-acts'
import { appendScript, failureLine, type ViewMessage, writeView } from './write-view'

const FOLLOW_UP_MAX = 2000

const post = (message: object) => postToHost({ source: 'pelmoria-ui', ...message })

Object.defineProperty(globalThis, 'pelmoria', {
  value: Object.freeze({
    send: (text: unknown) => post({ type: 'send', text: String(text).slice(0, FOLLOW_UP_MAX) }),
  }),
})

let reportedHeight = 0
const reportHeight = () => {
  const height = Math.ceil(Math.max(document.documentElement.offsetHeight, document.body.scrollHeight))
  if (height === reportedHeight) return
  reportedHeight = height
  post({ type: 'height', height })
}

const addFailureLine = failureLine('이 화면의 일부가 동작하지 않았어요: ')
const showFailure = (message: string) => {
  addFailureLine(message)
  reportHeight()
}

addEventListener(
  'error',
  (event: Event) => {
    if (event instanceof ErrorEvent) showFailure(event.message)
    else if (event.target instanceof HTMLScriptElement) showFailure(`불러오지 못함 ${event.target.src}`)
  },
  true, // Capture phase, since "error" events of files that fail to load do not bubble.
)

// Following a link would replace the card with another page.
addEventListener('click', (event) => {
  const link = event.target instanceof Element && event.target.closest('a')
  const leaves = link && /^https?:$/.test(link.protocol) && !link.getAttribute('href')?.startsWith('#')
  if (leaves) event.preventDefault()
})

/** Replaces a script by its copy, since the browser does not run scripts in inserted markup. */
const runScript = (script: HTMLScriptElement): Promise<void> =>
  new Promise((resolve) => {
    const copy = document.createElement('script')
    for (const { name, value } of script.attributes) copy.setAttribute(name, value)
    copy.text = script.text
    copy.onload = copy.onerror = () => resolve()
    script.replaceWith(copy)
    if (!copy.src) resolve()
  })

const render = async (card: ViewMessage) => {
  writeView(card, 'card')
  new ResizeObserver(reportHeight).observe(document.body)
  addEventListener('load', reportHeight, true)

  for (const script of document.body.querySelectorAll('script')) await runScript(script)
  appendScript(card.js)
  reportHeight()
}

let rendered = false
addEventListener('message', ({ source, data }) => {
  if (rendered || source !== host || data?.type !== 'pelmoria-ui:render') return
  rendered = true
  void render(data)
})

reportActs()
guardKeys()
hideBrowserMenu()
raiseSubmits()
post({ type: 'ready' })
