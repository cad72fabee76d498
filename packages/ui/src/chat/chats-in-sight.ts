import { useCallback } from 'react'
import { PageStore, usePageStore } from '../kit'

/** The open conversations whose chat the person cannot see: it lies under its rail, or its row is scrolled away. */
class HiddenChats extends PageStore<{ ids: readonly string[] }> {
  note(id: string, hidden: boolean): void {
    const { ids } = this.state
    if (ids.includes(id) !== hidden)
      this.set({ ids: hidden ? [...ids, id] : ids.filter((one) => one !== id) })
  }
}

const hiddenChats = new HiddenChats({ ids: [] })

export const useHiddenChats = (): readonly string[] => usePageStore(hiddenChats).ids

/** For an element that is where the chat can be seen. */
export const useSightOfChat = (id: string) =>
  useCallback(
    (place: HTMLElement | null) => {
      if (!place) return
      const watch = new IntersectionObserver(
        (changes) => hiddenChats.note(id, !changes.at(-1)?.isIntersecting),
        { threshold: 0.5 },
      )
      watch.observe(place)
      return () => {
        watch.disconnect()
        hiddenChats.note(id, false)
      }
    },
    [id],
  )
