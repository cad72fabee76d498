import type { PanelTool } from '@pelmoria/contract'
import { type ComponentType, Suspense, useEffect } from 'react'
import { Button, FailedState, useSubscription } from '../../kit'
import { draftKeyOf, keptWork, UnsavedBars } from '../../unsaved'
import type { PanelBodyProps } from '../rail-tab'
import { PANEL_COPY } from '../texts'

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
  useSubscription(client.onEvent, (event) => {
    if (event.type !== 'session.removed' || event.key !== sessionKey) return
    keptWork.forget(draftKeyOf(client, sessionKey))
    shell?.panels.returnToRail()
  })
  return (
    <div className="flex h-dvh flex-col bg-background">
      <header className="flex h-12 shrink-0 items-center gap-3 border-b border-border pr-3 pl-4">
        <h1 className="min-w-0 flex-1 truncate text-sm text-muted-foreground">
          <span className="font-semibold text-foreground">{label}</span>
          {title && ` · ${title}`}
        </h1>
        {shell && (
          <Button size="sm" onClick={() => shell.panels.returnToRail()}>
            {PANEL_COPY.returnToRail}
          </Button>
        )}
      </header>
      <UnsavedBars />
      <main aria-label={label} className="flex min-h-0 flex-1 flex-col">
        <Suspense>{Body ? <Body {...props} /> : <FailedState>{PANEL_COPY.missing}</FailedState>}</Suspense>
      </main>
    </div>
  )
}
