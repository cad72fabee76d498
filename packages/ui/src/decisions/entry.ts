import { InboxIcon, lazyComponent } from '../kit'
import type { ScreenCell } from '../routes/screen-cell'
import { DECISIONS_UI } from './texts'
import { useDecisions, useDecisionsSupported } from './use-decisions'

export const decisionsScreen = lazyComponent(async () => (await import('./decisions-screen')).DecisionsScreen)

export const decisionsCell: ScreenCell = {
  route: { kind: 'decisions' },
  label: DECISIONS_UI.title,
  icon: InboxIcon,
  useOffered: ({ client }) => useDecisionsSupported(client),
  useWaiting: (client) => {
    const count = useDecisions(client)?.open ?? 0
    return { count, label: DECISIONS_UI.badge(count) }
  },
}
