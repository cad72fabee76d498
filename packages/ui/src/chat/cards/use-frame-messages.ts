import { type RefObject, useEffectEvent, useLayoutEffect } from 'react'

/** Hears what the page in a frame says, and nobody else. */
export const useFrameMessages = (
  frame: RefObject<HTMLIFrameElement | null>,
  onMessage: (data: unknown) => void,
) => {
  const hear = useEffectEvent(({ source, data }: MessageEvent) => {
    if (source !== null && source === frame.current?.contentWindow) onMessage(data)
  })
  // Before the browser goes on, so that the page cannot speak too early.
  useLayoutEffect(() => {
    const listen = (event: MessageEvent) => hear(event)
    addEventListener('message', listen)
    return () => removeEventListener('message', listen)
  }, [])
}
