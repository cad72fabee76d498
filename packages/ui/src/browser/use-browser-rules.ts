import { type BrowserState, isMeetCall, type ShellBrowser } from '@pelmoria/contract'
import { useEffect, useEffectEvent } from 'react'
import { onOpenLink } from '../chat'
import type { OpenTab } from '../rail'

/** Opens the browser tab when the AI works in it or asks for room, and for the conversation's links. */
export const useBrowserRules = (
  browser: ShellBrowser | undefined,
  key: string | null,
  rail: { open: OpenTab; grow(pixels: number): void },
) => {
  const follow = useEffectEvent(({ aiActive, railGrow }: BrowserState) => {
    if (railGrow) rail.grow(railGrow)
    if (aiActive || railGrow !== undefined) rail.open('popped-out')
  })
  const open = useEffectEvent(() => rail.open())

  useEffect(() => {
    if (!browser || key === null) return
    const stopStates = browser.onState((state) => {
      if (state.sessionKey === key) follow(state)
    })
    // The AI's own tab and a call are left alone.
    const openLink = async (url: string) => {
      const front = await browser.open(key)
      if (front?.aiActive || isMeetCall(front?.url ?? '')) await browser.newTab(key, url)
      else await browser.navigate(key, url)
    }
    const stopLinks = onOpenLink((from, url) => {
      if (from !== key) return false
      // As in any browser the keys go to the page, unless the link was pressed with them.
      document.querySelector<HTMLElement>('a:focus:not(:focus-visible)')?.blur()
      open()
      openLink(url).catch(() => {}) // the tab shows what it holds
      return true
    })
    return () => {
      stopStates()
      stopLinks()
    }
  }, [browser, key])
}
