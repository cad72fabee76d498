// The page in which one design or slide is shown. It replaces its document once; its content policy stays in force.

import { answerHost } from './answer-host'
import { host, tell } from './design/host'
import { giveMemoryStorage } from './design/memory-storage'
import { startRuntime } from './design/runtime'
import { guardKeys } from './guard-keys'
import { hideBrowserMenu } from './hide-browser-menu'
import { raiseSubmits } from './raise-submits'

const START = 'pelmoriaStartDesign'

// Opening the document removes every listener, this one too.
addEventListener('message', ({ source, data }) => {
  if (source !== host || data?.type !== 'pelmoria-design:render' || typeof data.html !== 'string') return
  const start = () => {
    if (!Reflect.has(window, START)) return
    Reflect.deleteProperty(window, START)
    document.currentScript?.remove()
    startRuntime({
      firstStep: typeof data.step === 'number' ? data.step : Number.POSITIVE_INFINITY,
      autoHeight: data.autoHeight === true,
      onCanvas: data.onCanvas === true,
    })
  }
  Object.assign(window, { [START]: start })
  document.open()
  guardKeys()
  hideBrowserMenu()
  raiseSubmits()
  giveMemoryStorage()
  // A page that forbids inline scripts, or that ends inside a comment, does not run the line written after it.
  addEventListener('DOMContentLoaded', start)
  // The runtime starts when the parser has passed the design's own elements and scripts.
  document.write(`${data.html}<script>${START}()</script>`)
  document.close()
})

answerHost()
tell({ type: 'ready' })
