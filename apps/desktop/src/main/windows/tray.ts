import { trayIcon } from '../icons'
import type { DesktopPlatform, Tray } from '../platform'

const TEXTS = { open: '열기', quit: '끝내기' }

interface TrayDeps {
  platform: Pick<DesktopPlatform, 'tray'>
  open(): void
  quit(): void
}

export const createTray = ({ platform, open, quit }: TrayDeps): Tray =>
  platform.tray({
    icon: trayIcon(process.platform),
    tip: 'pelmoria',
    menu: [
      { label: TEXTS.open, run: open },
      { label: TEXTS.quit, run: quit },
    ],
    activate: open,
  })
