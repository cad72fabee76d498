import type { MirrorWindow, ShellAppMirror } from '@pelmoria/contract'
import { useCallback, useEffect, useEffectEvent, useState } from 'react'
import { againOf, isSameTab, rememberedTabs, rememberTabs, type StoredTab } from './remembered-tabs'
import { WindowCapture } from './window-capture'

export interface AppTab {
  window: MirrorWindow
  /** All stored entries that match the window. Closing the tab removes them all. */
  entries: StoredTab[]
  capture: WindowCapture
}

export type AppTabs = ReturnType<typeof useAppTabs>

const listedWindows = async (mirror: ShellAppMirror) => {
  const { supported, screen } = await mirror.status()
  return supported && screen === 'granted' ? mirror.windows() : []
}

/** The app tabs in the browser's tab strip, and which view is shown. */
export const useAppTabs = (mirror: ShellAppMirror) => {
  const [tabs, setTabs] = useState<AppTab[]>([])
  /** "picker", a window's id, or null for the browser. */
  const [front, setFront] = useState<string | null>(null)
  /** Whether the system refused the last capture. There is no other way to read the permission. */
  const [refused, setRefused] = useState(false)

  const add = (window: MirrorWindow, entry: StoredTab) => {
    const added = { window, entries: [entry], capture: new WindowCapture(window.source, setRefused) }
    const isSameWindow = (tab: AppTab) => tab.window.id === window.id
    setTabs((open) =>
      open.some(isSameWindow)
        ? open.map((tab) => (isSameWindow(tab) ? { ...tab, entries: [...tab.entries, entry] } : tab))
        : [...open, added],
    )
  }

  const restore = useEffectEvent((windows: MirrorWindow[]) => {
    for (const entry of rememberedTabs()) {
      const window = againOf(windows, entry)
      if (window) add(window, entry)
    }
  })
  const stopCaptures = useEffectEvent(() => {
    for (const { capture } of tabs) capture.stop()
  })
  useEffect(() => {
    if (rememberedTabs().length > 0) listedWindows(mirror).then(restore, () => {}) // the browser works without them
    return () => stopCaptures()
  }, [mirror])

  return {
    mirror,
    tabs,
    pickerOpen: front === 'picker',
    frontTab: tabs.find((tab) => tab.window.id === front),
    /** Whether a window or the picker is shown instead of the browser. */
    coversBrowser: front !== null,
    refused,
    forgetRefusal: () => setRefused(false),
    showBrowser: useCallback(() => setFront(null), []),
    togglePicker: () => setFront(front === 'picker' ? null : 'picker'),
    select: ({ window }: AppTab) => setFront(window.id),
    open(window: MirrorWindow) {
      const remembered = rememberedTabs()
      if (!remembered.some((entry) => isSameTab(entry, window))) rememberTabs([...remembered, window])
      add(window, window)
      setFront(window.id)
    },
    close({ window, entries, capture }: AppTab) {
      capture.stop()
      const own = [window, ...entries]
      rememberTabs(rememberedTabs().filter((entry) => !own.some((one) => isSameTab(one, entry))))
      setTabs((open) => open.filter((tab) => tab.window.id !== window.id))
      if (front === window.id) setFront(null)
    },
  }
}
