import type { DesktopShell } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useState } from 'react'
import { readSlideGo } from '../../boot/shell-messages'
import type { Position } from './show-rules'

/** The connection to the other windows that show the same deck. */
export interface SlideSync {
  shell: Pick<DesktopShell, 'slides' | 'panels'>
  sessionKey: string
  deck: string
}

/** Sent instead of a slide index to ask the other windows for their position. */
const ASK = -1

interface Options {
  /** The audience's window asks the others for the position instead of announcing its own. */
  quiet?: boolean
  onReceived?(): void
  onEnd?(): void
}

/**
 * Keeps the position equal in all windows that show the deck. The cleanup ends the show in the others, unless this is
 * the audience's window (`quiet`).
 */
export const useSlideSync = (
  sync: SlideSync | undefined,
  position: Position,
  setPosition: (position: Position) => void,
  slides: readonly { name: string }[],
  { quiet = false, onReceived, onEnd }: Options = {},
): void => {
  const { shell, sessionKey = '', deck = '' } = sync ?? {}
  // Positions that came from another window. They are not sent back.
  const [received] = useState(() => new WeakSet(quiet ? [position] : []))

  const sendPosition = useEffectEvent(() => {
    shell?.slides.go({ sessionKey, deck, ...position, name: slides[position.index]?.name })
  })
  const handleMessage = useEffectEvent((value: unknown) => {
    const message = readSlideGo(value)
    if (message?.sessionKey !== sessionKey || message.deck !== deck) return
    if (message.end) return onEnd?.()
    if (message.index === ASK) return sendPosition()
    const named = slides.findIndex(({ name }) => name === message.name)
    const last = slides.length > 0 ? slides.length - 1 : message.index
    const receivedPosition = { index: named < 0 ? Math.min(message.index, last) : named, step: message.step }
    received.add(receivedPosition)
    setPosition(receivedPosition)
    onReceived?.()
  })

  useEffect(() => {
    if (!shell) return
    const unsubscribe = shell.slides.onGo(handleMessage)
    if (quiet) return unsubscribe
    const end = () => shell.slides.go({ sessionKey, deck, index: 0, step: 0, end: true })
    addEventListener('pagehide', end) // the window is closed during the show
    return () => {
      removeEventListener('pagehide', end)
      unsubscribe()
      end()
    }
  }, [shell, sessionKey, deck, quiet])

  // Ask for the current position, and again once the slides are listed, since the reply names its slide.
  const listed = slides.length > 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    if (quiet) shell?.slides.go({ sessionKey, deck, index: ASK, step: 0 })
  }, [shell, sessionKey, deck, quiet, listed])

  // biome-ignore lint/correctness/useExhaustiveDependencies: another conversation or deck is told too
  useEffect(() => {
    if (!received.has(position)) sendPosition()
  }, [shell, sessionKey, deck, position, received])
}
