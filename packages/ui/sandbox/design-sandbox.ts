// The page that shows one design or slide. It replaces its document once; its content security policy still applies.

import { postToHost } from './design/host'
import { installMemoryStorage } from './design/memory-storage'
import { startRuntime } from './design/runtime'
import { guardKeys } from './guard-keys'
import { hideBrowserMenu } from './hide-browser-menu'
import { host } from './host'
import { raiseSubmits } from './raise-submits'

const START = 'pelmoriaStartDesign'

// Runs only once, since `document.open` removes all listeners, including this one.
addEventListener('message', ({ source, data }) => {
  if (source !== host || data?.type !== 'pelmoria-design:render' || typeof data.html !== 'string') return
  /** Starts the runtime at most once: the first call removes the global function. */
  const start = () => {
    if (!Reflect.has(window, START)) return
    Reflect.deleteProperty(window, START)
    document.currentScript?.remove()
    startRuntime({
      firstStep: typeof data.step === 'number' ? data.step : Number.POSITIVE_INFINITY,
      mode: data.mode,
      autoHeight: data.autoHeight === true,
      onCanvas: data.onCanvas === true,
    })
  }
  Object.assign(window, { [START]: start })
  document.open()
  guardKeys()
  hideBrowserMenu()
  raiseSubmits()
  installMemoryStorage()
  if (typeof data.name === 'string') window.name = data.name
  addEventListener('beforeunload', () => postToHost({ type: 'unload', name: window.name }))
  // The script after the design does not run if the design forbids inline scripts or ends inside a comment. This starts
  // the runtime anyway.
  addEventListener('DOMContentLoaded', start)
  // Starts the runtime when the parser has passed the design's own elements and scripts.
  document.write(`${data.html}<script>${START}()</script>`)
  document.close()
})

postToHost({ type: 'ready' })
