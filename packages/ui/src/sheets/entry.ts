import { useEffect, useEffectEvent } from 'react'
import { lazyComponent, SheetIcon } from '../kit'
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
    const openUnless = useEffectEvent(open)
    useEffect(() => {
      if (key === null) return
      // The engine watches the folder only after a list call. An older PC rejects the call.
      client.call('work.list', { sessionKey: key, kind: 'sheet' }).catch(() => {})
      return client.onEvent((event) => {
        if (event.type === 'work.changed' && event.kind === 'sheet' && event.sessionKey === key)
          openUnless('own-save')
      })
    }, [client, key])
    return { offered: key !== null }
  },
  body: lazyComponent(async () => (await import('./tab/sheet-tab')).SheetTabBody),
}
