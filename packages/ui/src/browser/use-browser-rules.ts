import { type BrowserState, isMeetCall, type ShellBrowser } from '@pelmoria/contract'
import { useEffect, useEffectEvent } from 'react'
import { onOpenLink } from '../chat'
import type { OpenTab } from '../rail'

/** Opens the browser tab when the AI uses it or needs more room, and for links of the conversation. */
export const useBrowserRules = (
  browser: ShellBrowser | undefined,
  key: string | null,
  rail: { open: OpenTab; grow(pixels: number): void },
) => {
  const applyState = useEffectEvent(({ aiActive, railGrow }: BrowserState) => {
    if (railGrow) rail.grow(railGrow)
    if (aiActive || railGrow !== undefined) rail.open('popped-out')
  })
  const open = useEffectEvent(() => rail.open())

  useEffect(() => {
    if (!browser || key === null) return
    const stopStates = browser.onState((state) => {
      if (state.sessionKey === key) applyState(state)
    })
    // Keep the front tab if the AI uses it or a video call runs there, and open the link in a new one.
    const openLink = async (url: string) => {
      const front = await browser.open(key)
      if (front?.aiActive || isMeetCall(front?.url ?? '')) await browser.newTab(key, url)
      else await browser.navigate(key, url)
    }
    const stopLinks = onOpenLink((from, url) => {
      if (from !== key) return false
      // Take the focus from a clicked link, so that the page can get it. A link opened by keyboard keeps the focus.
      document.querySelector<HTMLElement>('a:focus:not(:focus-visible)')?.blur()
      open()
      openLink(url).catch(() => {}) // if this fails, the tab keeps showing its page
      return true
    })
    return () => {
      stopStates()
      stopLinks()
    }
  }, [browser, key])
}
