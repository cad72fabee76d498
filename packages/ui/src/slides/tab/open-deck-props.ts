import type { DesktopShell, EngineClient, SlideFormat } from '@pelmoria/contract'
import type { Say } from '../../unsaved'
import type { Show } from './show'

/** The props of the screens for an open deck. */
export interface OpenDeckProps {
  client: EngineClient
  sessionKey: string
  deck: string
  listedTitle: string | undefined
  /** Each new slide is selected, until the person takes over. */
  follow: boolean
  reportsPlace: boolean
  shell: DesktopShell | undefined
  remote: boolean
  canEdit: boolean
  canProps: boolean
  inSheet: boolean
  busy: boolean
  setBusy: (busy: boolean) => void
  show: Show | undefined
  setShow: (show: Show | undefined) => void
  say: Say
  onAsk?: (text: string) => void
  onNewDeck?: () => void
  onExport?: (deck: string, format: SlideFormat) => void
  onClose: () => void
}
