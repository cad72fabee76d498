import { trayIcon } from '../icons'
import type { Shell } from '../shell'

const TEXTS = { open: '열기', quit: '끝내기' }

export const showInTray = (shell: Shell): void => {
  shell.tray = shell.platform.tray({
    icon: trayIcon(process.platform),
    tip: 'pelmoria',
    menu: [
      { label: TEXTS.open, run: shell.open },
      { label: TEXTS.quit, run: shell.quit },
    ],
    activate: shell.open,
  })
}
