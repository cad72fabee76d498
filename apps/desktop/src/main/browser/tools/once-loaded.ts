import { setTimeout as pause } from 'node:timers/promises'
import { type AiTab, SCRIPT_MS } from './ai-tab'

const SETTLE_MS = 3000

const settle = async ({ page }: AiTab): Promise<void> => {
  const waitWhile = async (goesOn: () => boolean, ms: number) => {
    for (const end = Date.now() + ms; goesOn() && Date.now() < end; ) await pause(25)
  }
  // A window that a click has opened has no page at all until its first one comes.
  await waitWhile(() => page.loading() && !page.url(), SCRIPT_MS)
  await waitWhile(() => page.loading(), SETTLE_MS)
}

/**
 * For the tools that read. The click before them often starts a load, which gets a moment to end. When the document
 * goes while it is read, the failure says nothing about the next one, so that is read instead. So it is
 * when the next one came meanwhile, since it may have been read while it was still empty.
 */
export const onceLoaded =
  <T>(read: (tab: AiTab) => Promise<T>) =>
  async (tab: AiTab): Promise<T> => {
    await settle(tab)
    const heard = new Set<'started' | 'committed'>()
    const removers = (['started', 'committed'] as const).map((event) =>
      tab.page.on(event, () => heard.add(event)),
    )
    try {
      const answer = await read(tab)
      if (!heard.has('committed')) return answer
    } catch (error) {
      if (heard.size === 0) throw error
    } finally {
      for (const remove of removers) remove()
    }
    await settle(tab)
    return read(tab)
  }
