import { isPanelTool } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef } from 'react'
import { CHAT_COPY } from '../../chat'
import type { RailProps, TabLook } from '../rail-tab'
import { usePanels } from './use-panels'

interface Listeners {
  /** The person has moved the tab into its own window. */
  onLeave: (tab: TabLook) => void
  /** The tab's window has closed. */
  onReturn: (tab: TabLook) => void
}

/** Moves tabs of one conversation into panel windows, and tracks which of them are there. */
export const usePopOut = (
  { shell, chat, project }: RailProps,
  tabs: readonly TabLook[],
  { onLeave, onReturn }: Listeners,
) => {
  const { key } = chat.state
  const panels = shell?.panels
  const windows = usePanels(shell)
  const isOut = ({ id }: TabLook) => windows.some(({ tool, sessionKey }) => tool === id && sessionKey === key)

  const last = useRef({ key, out: [] as TabLook[] })
  const reportReturns = useEffectEvent(() => {
    const before = last.current
    last.current = { key, out: tabs.filter(isOut) }
    if (before.key === key) for (const tab of before.out) if (!isOut(tab)) onReturn(tab)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: these two decide which tabs are out
  useEffect(() => reportReturns(), [windows, key])

  return {
    isOut,
    canMoveToWindow: (tab: TabLook) =>
      Boolean(panels && key && tab.panel && isPanelTool(tab.id)) && !isOut(tab),
    async moveToWindow(tab: TabLook) {
      if (!key || !isPanelTool(tab.id)) return
      const title = project?.name ?? CHAT_COPY.assistant
      const opened = await panels?.open(tab.id, key, title).catch(() => null) // on failure the tab stays
      if (opened) onLeave(tab)
    },
    focus({ id }: TabLook) {
      if (key && isPanelTool(id)) panels?.focus(id, key).catch(() => {}) // fails if the window has just closed
    },
  }
}
