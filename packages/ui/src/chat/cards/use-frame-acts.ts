import { fields } from '@pelmoria/contract'
import { type RefObject, useEffectEvent, useLayoutEffect, useState } from 'react'
import { FrameActs } from './frame-acts'
import { guardTyping } from './guard-typing'

/**
 * Follows what the person does in a frame whose page reports it (sandbox/report-acts.ts). The browser's own sign of
 * activation is no use here: typing anywhere in this page sets it too, and it tells no act from the next.
 *
 * Only the first greeting of a frame is surely its page's. `onGreetedAgain` hears of a later one, which comes from a
 * page that was loaded anew or from the foreign script.
 */
export const useFrameActs = (frame: RefObject<HTMLIFrameElement | null>, onGreetedAgain?: () => void) => {
  const [acts] = useState(() => new FrameActs())
  const [secrets] = useState(() => new WeakMap<MessageEventSource, unknown>())

  const hear = useEffectEvent(({ source: sender, data }: MessageEvent) => {
    const { source, secret, type, key } = fields(data)
    if (source !== 'pelmoria-acts' || !sender) return
    if (sender !== frame.current?.contentWindow) {
      if (type === 'mousedown' || type === 'keyup') acts.leave() // for another frame
    } else if (type !== 'hello') {
      if (secrets.has(sender) && secret === secrets.get(sender)) acts.hear(type, key)
    } else if (secrets.has(sender)) onGreetedAgain?.()
    else secrets.set(sender, secret)
  })

  // Before the browser goes on, so that the greeting cannot come too early.
  useLayoutEffect(() => {
    const listening = new AbortController()
    const options = { capture: true, signal: listening.signal }
    addEventListener('message', (event) => hear(event), options)
    for (const type of ['pointerdown', 'keydown', 'compositionstart', 'focusin'])
      addEventListener(type, () => acts.leave(), options)
    guardTyping(() => document.activeElement === frame.current && !acts.entered, listening.signal)
    return () => listening.abort()
  }, [acts, frame])

  return acts
}
