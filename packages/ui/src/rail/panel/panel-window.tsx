import type { PanelTool } from '@pelmoria/contract'
import { type ComponentType, Suspense, useCallback, useEffect, useState } from 'react'
import { Button, FailedState } from '../../kit'
import { lastWork, UnsavedBars } from '../../unsaved'
import type { PanelBodyProps } from '../rail-tab'
import { PANEL_COPY } from '../texts'

/** In this time a tool that has gone begins to save what it held. */
const LAST_SAVES_MS = 100

interface Props extends PanelBodyProps {
  tool: PanelTool
  /** Absent for a tool that this build lacks. */
  body?: ComponentType<PanelBodyProps>
}

/** The whole page of a panel window: one tool of one conversation. */
export const PanelWindow = ({ tool, body: Body, ...props }: Props) => {
  const { client, shell, sessionKey, title } = props
  const label = PANEL_COPY.label[tool]
  useEffect(() => {
    document.title = title ? `${label} · ${title}` : label
  }, [label, title])

  // Nothing is kept for a conversation that is deleted.
  useEffect(
    () =>
      client.onEvent((event) => {
        if (event.type === 'session.removed' && event.key === sessionKey) shell?.panels.returnToRail()
      }),
    [client, shell, sessionKey],
  )

  const [leaving, setLeaving] = useState(false)
  const leave = useCallback(() => setLeaving(true), [])
  useEffect(() => shell?.panels.onLeave(leave), [shell, leave])
  useEffect(() => {
    if (!leaving) return
    setTimeout(() => lastWork.ended().then(() => shell?.panels.returnToRail()), LAST_SAVES_MS)
  }, [leaving, shell])
  return (
    <div className="flex h-dvh flex-col bg-background">
      <header className="flex h-12 shrink-0 items-center gap-3 border-b border-border pr-3 pl-4">
        <h1 className="min-w-0 flex-1 truncate text-sm text-muted-foreground">
          <span className="font-semibold text-foreground">{label}</span>
          {title && ` · ${title}`}
        </h1>
        {shell && (
          <Button size="sm" onClick={leave}>
            {PANEL_COPY.returnToRail}
          </Button>
        )}
      </header>
      <UnsavedBars />
      <main aria-label={label} className="flex min-h-0 flex-1 flex-col">
        {!leaving && (
          <Suspense>{Body ? <Body {...props} /> : <FailedState>{PANEL_COPY.missing}</FailedState>}</Suspense>
        )}
      </main>
    </div>
  )
}
