/*
 * Shows a tool result as a running app view under a title bar that switches it between inline and
 * full screen. Without a host in the context only a notice appears. With one, the view is loaded
 * first, and the outcome decides what fills the box: a loading state, the view, or a problem with
 * a retry button. The display mode ties the parts together: the button, the view itself and the
 * closing of the popover set it, while the layout, the popover and the report to the chat follow
 * it.
 */
import type { AppCard } from '@pelmoria/contract'
import { useContext, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { classes, FailedState, IconButton, LoadingState, MaximizeIcon, MinimizeIcon, Notice } from '../../kit'
import { coverChat } from '../chats-in-sight'
import { type AppHost, AppHostContext } from './app-host-context'
import type { DisplayMode } from './initialize-result'
import { APP_FRAME_COPY } from './texts'
import { useAppView } from './use-app-view'
import { ViewFrame, type ViewFrameProps } from './view-frame'

type Props = { card: AppCard } & Pick<ViewFrameProps, 'onFollowUp' | 'onOpenLink'>

/** A tool's result, shown in the view that the tool's server provides. */
export const AppFrame = (props: Props) => {
  const host = useContext(AppHostContext)
  if (!host) return <Notice tone="quiet">{APP_FRAME_COPY.noHost}</Notice>
  // The hooks for loading need a host and must not come after a conditional return, so they sit in
  // a component of their own.
  return <HostedApp host={host} {...props} />
}

const HostedApp = ({ host, card, ...frame }: Props & { host: AppHost }) => {
  const figure = useRef<HTMLElement>(null)
  // `close` replaces the view with a problem text. When the frame leaves for another page, this
  // removes it and offers the retry, which loads the view again.
  const { view, problem, reload, close } = useAppView(host, card)
  const [displayMode, setDisplayMode] = useState<DisplayMode>('inline')
  const full = displayMode === 'fullscreen'

  // Full screen uses a popover, which is above everything else. Moving the iframe in the document would reload it.
  useLayoutEffect(() => {
    // `showPopover` throws on an element without the popover attribute, so it has to wait until
    // React has committed the attribute.
    if (full) figure.current?.showPopover()
  }, [full])
  // In full screen the view covers the chat and its approval cards. Report that, so that the person gets notices again.
  const { client, sessionKey } = host
  // What `coverChat` returns becomes the cleanup, which runs on leaving full screen and on
  // unmounting.
  useEffect(() => (full ? coverChat(client, sessionKey) : undefined), [full, client, sessionKey])

  // An auto popover also closes on Escape or a click outside, without the button. `onToggle` then
  // sets the mode back to inline, so that state and popover agree.
  return (
    <figure
      ref={figure}
      popover={full ? 'auto' : undefined}
      onToggle={({ newState }) => newState === 'closed' && setDisplayMode('inline')}
      className={classes(
        'flex flex-col gap-1.5',
        full &&
          'fixed inset-2 size-auto rounded-2xl border border-border bg-background p-3 text-foreground shadow-float',
      )}
    >
      <figcaption className="flex items-center gap-2 font-medium">
        <span className="min-w-0 flex-1 truncate">{card.title}</span>
        {view && (
          <IconButton
            label={full ? APP_FRAME_COPY.inline : APP_FRAME_COPY.full}
            onClick={() => setDisplayMode(full ? 'inline' : 'fullscreen')}
          >
            {full ? <MinimizeIcon size={16} /> : <MaximizeIcon size={16} />}
          </IconButton>
        )}
      </figcaption>
      <div
        className={classes(
          'min-h-0 flex-1 overflow-hidden rounded-xl',
          view?.prefersBorder !== false && 'border border-border',
        )}
      >
        {view ? (
          <ViewFrame
            {...frame}
            host={host}
            card={card}
            view={view}
            displayMode={displayMode}
            onDisplayMode={setDisplayMode}
            onLeft={() => close(APP_FRAME_COPY.left)}
          />
        ) : problem === undefined ? (
          <LoadingState>{APP_FRAME_COPY.loading}</LoadingState>
        ) : (
          <FailedState onRetry={reload} retryLabel={APP_FRAME_COPY.retry}>
            {problem}
          </FailedState>
        )}
      </div>
      {view && !full && <p className="text-xs text-muted-foreground">{APP_FRAME_COPY.note}</p>}
    </figure>
  )
}
