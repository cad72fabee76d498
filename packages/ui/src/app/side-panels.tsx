import { useLayoutEffect, useRef } from 'react'
import { ChatScreen } from '../chat'
import { type Panel, panelId } from '../routes/panel'
import type { ScreenHost } from '../routes/screen'
import { useDragging } from '../sidebar'
import { accountsOpener, assistantChat, projectRail } from './chats'
import { DropZone } from './drop-zone'
import { ScreenGuard } from './screen-guard'
import { SessionPanel } from './session-panel'
import type { SidePanelList } from './use-side-panels'

/** The further conversations in the main chat's row, and the drop zone while one is dragged. */
export const SidePanels = ({ host, panels, add, close }: SidePanelList & { host: ScreenHost }) => {
  const dragging = useDragging()
  return (
    <>
      {panels.map((panel) => (
        <SidePanel key={panelId(panel)} host={host} panel={panel} onClose={() => close(panelId(panel))} />
      ))}
      {dragging.on && (
        <DropZone
          onDrop={(panel) => {
            dragging.set(false)
            if (panel) add(panel)
          }}
        />
      )}
    </>
  )
}

const SidePanel = ({ host, panel, onClose }: { host: ScreenHost; panel: Panel; onClose: () => void }) => {
  const frame = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = frame.current?.firstElementChild
    // The row may be wider than the window.
    element?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    // The drag has left the focus on a row of the sidebar.
    element?.querySelector<HTMLElement>('[data-composer] textarea')?.focus()
  }, [])
  return (
    <div ref={frame} data-side-panel className="contents">
      <ScreenGuard onClose={onClose}>
        {panel.kind === 'zun' ? (
          <ChatScreen {...assistantChat(host)} onClose={onClose} />
        ) : (
          <SessionPanel
            client={host.client}
            panel={panel}
            canRun={host.shell !== undefined}
            onOpenAccounts={accountsOpener(host)}
            pathOf={host.shell?.pathForFile}
            onClose={onClose}
            rail={(project) => projectRail(host, panel, project)}
          />
        )}
      </ScreenGuard>
    </div>
  )
}
