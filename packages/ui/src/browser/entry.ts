import { GlobeIcon, lazyComponent } from '../kit'
import type { RailTab } from '../rail'
import { RAIL_LABEL } from '../rail/texts'
import { useBrowserRules } from './use-browser-rules'

export const browserTab: RailTab = {
  id: 'browser',
  label: RAIL_LABEL.browser,
  icon: GlobeIcon,
  layout: 'wide',
  ownHeader: true,
  takesKeys: true,
  useStatus({ shell, chat }, open, grow) {
    useBrowserRules(shell?.browser, chat.state.key, { open, grow })
    return { offered: shell?.browser !== undefined }
  },
  body: lazyComponent(async () => (await import('./browser-tab')).BrowserTab),
}
