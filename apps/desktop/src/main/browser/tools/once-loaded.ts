import { setTimeout as pause } from 'node:timers/promises'
import type { AiTab } from './ai-tab'

const SETTLE_MS = 3000

const settle = async (tab: AiTab): Promise<void> => {
  const end = Date.now() + SETTLE_MS
  while (tab.page.loading() && Date.now() < end) await pause(25)
}

/**
 * For the tools that read. The click before them often starts a load, which gets a moment to end. When the document
 * goes while it is read, the failure says nothing about the next one, so that is read instead.
 */
export const onceLoaded =
  <T>(read: (tab: AiTab) => Promise<T>) =>
  async (tab: AiTab): Promise<T> => {
    await settle(tab)
    let left = false
    const removers = (['started', 'committed'] as const).map((event) =>
      tab.page.on(event, () => {
        left = true
      }),
    )
    try {
      return await read(tab)
    } catch (error) {
      if (!left) throw error
      await settle(tab)
      return await read(tab)
    } finally {
      for (const remove of removers) remove()
    }
  }
