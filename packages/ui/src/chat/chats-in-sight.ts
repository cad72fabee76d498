import type { EngineClient } from '@pelmoria/contract'
import { useCallback } from 'react'
import { PageStore, usePageStore } from '../kit'
import { draftKeyOf } from './composer/draft-key'

/** The open conversations whose chat the person cannot see: it lies under its rail, or its row is scrolled away. */
class HiddenChats extends PageStore<{ keys: readonly string[] }> {
  note(key: string, hidden: boolean): void {
    const { keys } = this.state
    if (keys.includes(key) !== hidden)
      this.set({ keys: hidden ? [...keys, key] : keys.filter((one) => one !== key) })
  }
}

const hiddenChats = new HiddenChats({ keys: [] })

/** Those of the open conversations whose chat is in sight. */
export const useChatsInSight = (client: EngineClient, ids: readonly string[]): string[] => {
  const { keys } = usePageStore(hiddenChats)
  return ids.filter((id) => !keys.includes(draftKeyOf(client, id)))
}

/** For an element that is where the chat can be seen. */
export const useSightOfChat = (client: EngineClient, id: string) => {
  const key = draftKeyOf(client, id)
  return useCallback(
    (place: HTMLElement | null) => {
      if (!place) return
      const watch = new IntersectionObserver(
        (changes) => hiddenChats.note(key, !changes.at(-1)?.isIntersecting),
        { threshold: 0.5 },
      )
      watch.observe(place)
      return () => {
        watch.disconnect()
        hiddenChats.note(key, false)
      }
    },
    [key],
  )
}
