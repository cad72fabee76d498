// This page embeds one website, which keeps its own origin. The host page sends the address.

import { embedUrl } from '@pelmoria/contract'
import { host, postToHost } from './host'

addEventListener('message', ({ source, data }) => {
  if (source !== host || data?.type !== 'pelmoria-site:open' || document.querySelector('iframe')) return
  const url = embedUrl(data.url)
  if (!url) return
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-scripts allow-same-origin')
  // The desktop's pages are cross-origin isolated, so they can embed an ordinary site only without its cookies.
  frame.toggleAttribute('credentialless', true)
  frame.allow = ''
  frame.referrerPolicy = 'no-referrer'
  frame.title = new URL(url).host
  frame.src = url
  document.body.append(frame)
})

postToHost({ source: 'pelmoria-site', type: 'ready' })
