// A page that shows one design frame and nothing else. Tests bundle it and drive it through `globalThis`.

import type { DesignMessage } from '@pelmoria/contract'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { DesignFrameView, type DesignFrameViewProps } from '../src/design/frame'

const heard: DesignMessage[] = []

const root = createRoot(document.body.appendChild(document.createElement('main')))

Object.assign(globalThis, {
  heard,
  show: (props: DesignFrameViewProps) =>
    flushSync(() => root.render(<DesignFrameView {...props} onMessage={(message) => heard.push(message)} />)),
})
