import { FileTextIcon, lazyComponent } from '../kit'
import type { RailTab } from '../rail'
import { RAIL_LABEL } from '../rail/texts'
import { DocsButton } from './docs-button'
import { useDocOpening } from './use-doc-opening'

export const docTab: RailTab = {
  id: 'doc',
  label: RAIL_LABEL.doc,
  icon: FileTextIcon,
  layout: 'wide',
  ownHeader: true,
  takesKeys: true,
  useStatus({ client, chat }, open) {
    useDocOpening(client, chat, open)
    return { offered: chat.state.key !== null }
  },
  button: DocsButton,
  body: lazyComponent(async () => (await import('./doc-tab')).DocTabBody),
  panel: lazyComponent(async () => (await import('./doc-tab')).DocTab),
}
