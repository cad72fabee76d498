import { StrictMode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { App } from './app/app'
import { desktopShell, ipcClient } from './boot/bridge'
import { followSystemTheme } from './boot/follow-system-theme'
import { NotConnected } from './boot/not-connected'
import { SetupGate } from './boot/setup/setup-gate'
import { TooltipLayer } from './kit'

followSystemTheme()
const client = ipcClient()

const root = document.getElementById('root')
if (!root) throw new Error('The page has no root element')
// At once, or the browser would first paint the page without anything on it.
flushSync(() =>
  createRoot(root).render(
    <StrictMode>
      {client ? (
        <SetupGate client={client}>
          <App client={client} shell={desktopShell()} />
        </SetupGate>
      ) : (
        <NotConnected />
      )}
      <TooltipLayer />
    </StrictMode>,
  ),
)
