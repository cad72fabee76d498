// A page that shows one design frame and nothing else. Tests bundle it and drive it through `globalThis`.

import type { DesignMessage } from '@pelmoria/contract'
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { DesignFrameView, type DesignFrameViewProps } from '../src/design/frame'

const heard: DesignMessage[] = []

/** Follows the page's height, as the canvas does. */
const Host = (props: DesignFrameViewProps) => {
  const [reported, setReported] = useState(props.height)
  const handleMessage = (message: DesignMessage) => {
    heard.push(message)
    if (message.type === 'height') setReported(message.height)
  }
  return <DesignFrameView {...props} height={props.frame.height ?? reported} onMessage={handleMessage} />
}

const root = createRoot(document.body.appendChild(document.createElement('main')))

Object.assign(globalThis, {
  heard,
  show: (props: DesignFrameViewProps) => flushSync(() => root.render(<Host {...props} />)),
})
