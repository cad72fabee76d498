import { setTimeout as pause } from 'node:timers/promises'
import { type AiTab, SCRIPT_MS } from './ai-tab'

const SETTLE_MS = 3000

const untilLoaded = async ({ page }: AiTab): Promise<void> => {
  const waitWhile = async (goesOn: () => boolean, ms: number) => {
    for (const end = Date.now() + ms; goesOn() && Date.now() < end; ) await pause(25)
  }
  // A window that a click has just opened has no page until its first document arrives.
  await waitWhile(() => page.loading() && !page.url(), SCRIPT_MS)
  await waitWhile(() => page.loading(), SETTLE_MS)
}

/**
 * Wraps a tool that reads the page. The click before it often starts a navigation, so this first waits for the page to
 * load. If another document replaces the page during the read, the result or the error is worthless, and the new
 * document is read instead.
 */
export const onceLoaded =
  <T>(read: (tab: AiTab) => Promise<T>) =>
  async (tab: AiTab): Promise<T> => {
    await untilLoaded(tab)
    const navigations = new Set<'started' | 'committed'>()
    const removers = (['started', 'committed'] as const).map((event) =>
      tab.page.on(event, () => navigations.add(event)),
    )
    try {
      const answer = await read(tab)
      if (!navigations.has('committed')) return answer
    } catch (error) {
      if (navigations.size === 0) throw error
    } finally {
      for (const remove of removers) remove()
    }
    await untilLoaded(tab)
    return read(tab)
  }
