import type { AppCard, AppView } from '@pelmoria/contract'
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { sandboxUrl } from '../cards/sandbox-url'
import { useFrameActs } from '../cards/use-frame-acts'
import { useFrameMessages } from '../cards/use-frame-messages'
import type { AppHost } from './app-host-context'
import type { DisplayMode } from './initialize-result'
import { APP_FRAME_COPY } from './texts'
import { CallLimit, hearView, notice } from './view-host'

const START_HEIGHT = 320
/** The frame's own page, and the view that is written into it. */
const OWN_LOADS = 2

export interface ViewFrameProps {
  host: AppHost
  card: AppCard
  view: AppView
  displayMode: DisplayMode
  onDisplayMode: (mode: DisplayMode) => void
  onFollowUp?: (text: string) => void
  /** Opens a link beside the conversation and says whether it did. */
  onOpenLink?: (address: string) => boolean
  /** The view has gone to another page, which nobody here knows. */
  onLeft: () => void
  /** The page that runs the view. */
  src?: string
}

/** Runs a view in a frame of its own, which reaches nothing but what the host does for it. */
export const ViewFrame = ({
  host: { client, sessionKey },
  card,
  view,
  displayMode,
  onDisplayMode,
  onFollowUp,
  onOpenLink,
  onLeft,
  src = sandboxUrl(location, 'app-sandbox'),
}: ViewFrameProps) => {
  const frame = useRef<HTMLIFrameElement>(null)
  const acts = useFrameActs(frame)
  const loads = useRef(0)
  const [calls] = useState(() => new CallLimit())
  const [height, setHeight] = useState(START_HEIGHT)
  const { server } = card

  const post = useCallback((message: object) => frame.current?.contentWindow?.postMessage(message, '*'), [])

  useFrameMessages(frame, (data) => {
    const host = {
      card,
      view,
      displayMode,
      post,
      callTool: async (tool: string, args: object) => {
        const { result } = await client.call('app.call', { sessionKey, server, tool, arguments: args })
        return result
      },
      readResource: (uri: string) => client.call('app.resource', { sessionKey, server, uri }),
      openLink: (address: string) => {
        if (!onOpenLink?.(address)) window.open(address, '_blank', 'noopener,noreferrer')
      },
      followUp: onFollowUp,
      takeAct: () => acts.take(),
      setDisplayMode: onDisplayMode,
      setHeight,
    }
    void hearView(data, host, calls)
  })

  useEffect(() => {
    post(notice('ui/notifications/host-context-changed', { displayMode }))
  }, [post, displayMode])

  // While the frame still stands.
  useLayoutEffect(
    () => () =>
      post({ ...notice('ui/resource-teardown', { reason: 'closed' }), id: `teardown-${Date.now()}` }),
    [post],
  )

  return (
    <iframe
      ref={frame}
      src={src}
      title={APP_FRAME_COPY.label(card.title)}
      sandbox="allow-scripts allow-forms"
      referrerPolicy="no-referrer"
      onLoad={() => {
        loads.current++
        if (loads.current > OWN_LOADS) onLeft()
      }}
      className="block w-full"
      style={{ height: displayMode === 'inline' ? height : '100%' }}
    />
  )
}
