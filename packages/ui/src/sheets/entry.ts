import { useEffect } from 'react'
import { lazyComponent, SheetIcon, useSubscription } from '../kit'
import type { RailTab } from '../rail'
import { RAIL_LABEL } from '../rail/texts'

export const sheetTab: RailTab = {
  id: 'sheet',
  label: RAIL_LABEL.sheet,
  icon: SheetIcon,
  layout: 'wide',
  ownHeader: true,
  useStatus({ client, chat }, open) {
    const { key } = chat.state
    useEffect(() => {
      // The engine watches the folder only after a list call. An older PC rejects the call.
      if (key !== null) client.call('work.list', { sessionKey: key, kind: 'sheet' }).catch(() => {})
    }, [client, key])
    // A tab that the person has just closed stays closed: the change may be its own last save.
    useSubscription(client.onEvent, (event) => {
      if (event.type === 'work.changed' && event.kind === 'sheet' && event.sessionKey === key)
        open('own-save')
    })
    return { offered: key !== null }
  },
  body: lazyComponent(async () => (await import('./tab/sheet-tab')).SheetTabBody),
}
