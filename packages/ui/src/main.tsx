import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { App } from './app/app'
import { desktopShell, ipcClient } from './boot/bridge'
import { followSystemTheme } from './boot/follow-system-theme'
import { NotConnected } from './boot/not-connected'

followSystemTheme()
const client = ipcClient()

const root = document.getElementById('root')
if (!root) throw new Error('The page has no root element')
createRoot(root).render(
  <StrictMode>{client ? <App client={client} shell={desktopShell()} /> : <NotConnected />}</StrictMode>,
)
