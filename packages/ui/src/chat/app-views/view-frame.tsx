import type { AppCard, AppView } from '@pelmoria/contract'
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { ForeignFrame, type ForeignPageRef } from '../../foreign-frame'
import type { AppHost } from './app-host-context'
import type { DisplayMode } from './initialize-result'
import { APP_FRAME_COPY } from './texts'
import { CallLimit, handleViewMessage, notification } from './view-host'

const START_HEIGHT = 320
/** The frame loads twice: first its own page, then the view that is written into it. */
const EXPECTED_LOADS = 2

export interface ViewFrameProps {
  host: AppHost
  card: AppCard
  view: AppView
  displayMode: DisplayMode
  onDisplayMode: (mode: DisplayMode) => void
  onFollowUp?: (text: string) => void
  /** Opens a link beside the conversation. Returns whether it did. */
  onOpenLink?: (address: string) => boolean
  /** Called when the frame has left the view for another page. */
  onLeft: () => void
}

/**
 * Runs a view in a sandboxed frame. Besides the web addresses that its policy allows, the view can reach only what its
 * `ViewHost` does for it.
 */
export const ViewFrame = ({
  host: { client, sessionKey },
  card,
  view,
  displayMode,
  onDisplayMode,
  onFollowUp,
  onOpenLink,
  onLeft,
}: ViewFrameProps) => {
  const frame = useRef<ForeignPageRef>(null)
  const [calls] = useState(() => new CallLimit())
  /**
   * Limits how many resources the view reads. Each can have megabytes, and hundreds at once would block all other calls
   * to the engine for seconds.
   */
  const [reads] = useState(() => new CallLimit())
  const [height, setHeight] = useState(START_HEIGHT)
  const { server } = card

  const post = useCallback((message: object) => frame.current?.post(message), [])

  const handleMessage = (data: unknown) => {
    const host = {
      card,
      view,
      displayMode,
      post,
      callTool: async (tool: string, args: object) => {
        const { result } = await client.call('app.call', { sessionKey, server, tool, arguments: args })
        return result
      },
      readResource: async (uri: string) => {
        if (!reads.tryAcquire()) throw new Error(APP_FRAME_COPY.tooMany)
        return client.call('app.resource', { sessionKey, server, uri })
      },
      openLink: (address: string) => {
        if (!onOpenLink?.(address)) window.open(address, '_blank', 'noopener,noreferrer')
      },
      followUp: onFollowUp,
      consumeAct: () => frame.current?.consumeAct() === true,
      setDisplayMode: onDisplayMode,
      setHeight,
    }
    void handleViewMessage(data, host, calls)
  }

  useEffect(() => {
    frame.current?.consumeAct() // An act from before the change must not allow the view to undo it.
    post(notification('ui/notifications/host-context-changed', { displayMode }))
  }, [post, displayMode])

  // A layout effect, since its cleanup runs while the frame still exists.
  useLayoutEffect(
    () => () =>
      post({ ...notification('ui/resource-teardown', { reason: 'closed' }), id: `teardown-${Date.now()}` }),
    [post],
  )

  return (
    <ForeignFrame
      ref={frame}
      name={APP_FRAME_COPY.label(card.title)}
      page="app-sandbox"
      sandbox="allow-scripts allow-forms"
      loads={EXPECTED_LOADS}
      onLeft={onLeft}
      onMessage={handleMessage}
      style={{ height: displayMode === 'inline' ? height : '100%' }}
    />
  )
}
