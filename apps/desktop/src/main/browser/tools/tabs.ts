// The tools for the tabs and for the rail that shows them.
import { setTimeout as pause } from 'node:timers/promises'
import { isMeetAddress } from '@pelmoria/contract'
import { toolText } from '@pelmoria/engine'
import { type AiTab, Refused } from './ai-tab'
import { MEET_REFUSED, PAGE_COPY, RESIZE_COPY } from './texts'

const RESIZE_MS = 2000

export const TAB_ACTIONS = ['new', 'select', 'close'] as const

export const listTabs = (tab: AiTab) => {
  tab.host.aiContents(tab.sessionKey) // makes sure that the AI has a tab
  const { tabs, aiTab, activeTab } = tab.host.state(tab.sessionKey)
  const lines = tabs.map(({ id, title, url }, index) => {
    const line = `${index + 1}. ${title || '(blank)'} — ${url || 'about:blank'}`
    return id === aiTab ? `* ${line}` : `  ${line}${id === activeTab ? PAGE_COPY.watched : ''}`
  })
  return tab.say(lines.join('\n'))
}

export const changeTab = async (
  tab: AiTab,
  { action, tab: place }: { action: (typeof TAB_ACTIONS)[number]; tab?: number },
) => {
  const { host, sessionKey } = tab
  if (action === 'new') {
    await host.newTab(sessionKey, undefined, { ai: true })
    return listTabs(tab)
  }
  const chosen = host.state(sessionKey).tabs[(place ?? 0) - 1]
  if (!chosen) throw new Refused(PAGE_COPY.noTab(place))
  if (action === 'select') host.selectTab(sessionKey, chosen.id, { ai: true })
  else if (isMeetAddress(chosen.url)) throw new Refused(MEET_REFUSED)
  else host.closeTab(sessionKey, chosen.id)
  return listTabs(tab)
}

export const resize = async (tab: AiTab, { width }: { width: number }) => {
  const { host, sessionKey } = tab
  if (!tab.page.url()) throw new Refused(PAGE_COPY.blank)
  const fits = (size: { width: number }) => Math.abs(size.width - width) <= 2

  host.askRail(sessionKey, 0) // only opens the rail, so that the page can be measured
  const first = await waitForSize(tab, () => true)
  if (!first) throw new Refused(RESIZE_COPY.hidden)
  if (fits(first)) return toolText(RESIZE_COPY.done(first))

  host.askRail(sessionKey, width - first.width)
  const newSize = await waitForSize(tab, (now) => now !== first.width)
  if (!newSize) return toolText(RESIZE_COPY.done(host.pageSize(sessionKey) ?? first) + RESIZE_COPY.stuck)
  const limit = width > first.width ? RESIZE_COPY.widest : RESIZE_COPY.narrowest
  return toolText(RESIZE_COPY.done(newSize) + (fits(newSize) ? '' : limit))
}

/** Resolves with the page's size once its width passes the test, or with null if that takes too long. */
const waitForSize = async ({ host, sessionKey }: AiTab, test: (width: number) => boolean) => {
  for (const end = Date.now() + RESIZE_MS; Date.now() < end; await pause(50)) {
    const size = host.pageSize(sessionKey)
    if (!size || !test(size.width)) continue
    await pause(100) // the rail may still be moving
    return host.pageSize(sessionKey) ?? size
  }
  return null
}
