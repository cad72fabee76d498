// The application's tabs, and two for tests that use all that a tab can declare.
import { useEffect, useEffectEvent, useState } from 'react'
import { RAIL_TABS as OWN_TABS } from '../src/app/rail-tabs'
import { FileTextIcon, TerminalIcon } from '../src/kit'
import type { PanelBodyProps, RailTab } from '../src/rail'

/** Shows whether calls to the engine work in a panel window, and the events that arrive there. */
const EngineLog = ({ client, sessionKey }: PanelBodyProps) => {
  const [lines, setLines] = useState<string[]>([])
  useEffect(() => {
    const log = (line: string) => setLines((now) => [...now, line])
    void client.call('zun.history', {}).then(({ key }) => log(key === sessionKey ? 'own key' : 'other key'))
    return client.onEvent(({ type }) => log(type))
  }, [client, sessionKey])
  return <p className="p-4">{lines.join(', ')}</p>
}

/** Opens by itself at the page event "wide-changed". */
const wideTab: RailTab = {
  id: 'doc',
  label: '넓은 탭',
  icon: FileTextIcon,
  layout: 'wide',
  useStatus(_, open) {
    const show = useEffectEvent(() => open('popped-out'))
    useEffect(() => {
      const listener = () => show()
      addEventListener('wide-changed', listener)
      return () => removeEventListener('wide-changed', listener)
    }, [])
    return { offered: true }
  },
  body: () => <p className="p-4">wide body</p>,
  panel: EngineLog,
}

const bottomTab: RailTab = {
  id: 'bottom',
  label: '아래 탭',
  icon: TerminalIcon,
  layout: 'bottom',
  ownHeader: true,
  useStatus: () => ({ offered: true }),
  body: ({ actions }) => <div className="flex items-center justify-between p-3">own header {actions}</div>,
}

export const RAIL_TABS: readonly RailTab[] = [
  wideTab,
  bottomTab,
  ...OWN_TABS.filter(({ id }) => id !== wideTab.id),
]
