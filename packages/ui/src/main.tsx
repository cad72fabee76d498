import type { PanelSelf } from '@pelmoria/contract'
import { StrictMode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { desktopShell, ipcClient } from './boot/bridge'
import { followSystemTheme } from './boot/follow-system-theme'
import { NotConnected } from './boot/not-connected'
import { restCaret } from './boot/rest-caret'
import { SetupGate } from './boot/setup/setup-gate'
import { SavedFileLayer } from './downloads/entry'
import { FolderListLayer } from './folder-list/entry'
import { lazyComponent, TooltipLayer } from './kit'
import { DesktopPcs } from './other-pcs/desktop-pcs'
import { panelSelf } from './rail'
import { engineRoomsApi } from './rooms'

const PanelPage = lazyComponent(async () => (await import('./app/panel-page')).PanelPage)

followSystemTheme()
restCaret()
const client = ipcClient()
const shell = desktopShell()

const root = document.getElementById('root')
if (!root) throw new Error('The page has no root element')

const pageOf = (panel: PanelSelf | null) => {
  if (!client) return <NotConnected />
  if (panel) return <PanelPage client={client} shell={shell} {...panel} />
  return (
    <SetupGate client={client} shell={shell}>
      <DesktopPcs client={client} shell={shell} rooms={engineRoomsApi(client)} />
    </SetupGate>
  )
}

void panelSelf(shell).then((panel) =>
  // At once, or the browser would paint the page again without anything on it.
  flushSync(() =>
    createRoot(root).render(
      <StrictMode>
        {pageOf(panel)}
        {shell?.folderList && <FolderListLayer folders={shell.folderList} />}
        {shell?.downloads && <SavedFileLayer shell={shell} />}
        <TooltipLayer />
      </StrictMode>,
    ),
  ),
)
