import { type EngineClient, isKeyOf } from '@pelmoria/contract'
import { useCallback } from 'react'
import { PageStore, usePageStore } from '../kit'
import { draftKeyOf } from '../unsaved'

/** What keeps the person from seeing the chat of an open conversation. */
class Covers extends PageStore<{ list: readonly { chat: string }[] }> {
  /** Gives the function that takes the cover away again. */
  add(chat: string): () => void {
    const cover = { chat }
    this.set({ list: [...this.state.list, cover] })
    return () => this.set({ list: this.state.list.filter((one) => one !== cover) })
  }
}

const covers = new Covers({ list: [] })

/** Says that something lies over the whole chat, until the function that this gives is called. */
export const coverChat = (client: EngineClient, sessionKey: string) =>
  covers.add(draftKeyOf(client, isKeyOf('zun', sessionKey) ? 'zun' : sessionKey))

/** Those of the open conversations whose chat is in sight. */
export const useChatsInSight = (client: EngineClient, ids: readonly string[]): string[] => {
  const { list } = usePageStore(covers)
  return ids.filter((id) => !list.some(({ chat }) => chat === draftKeyOf(client, id)))
}

/** For an element that goes, or is scrolled away, together with the chat. */
export const useSightOfChat = (client: EngineClient, id: string) => {
  const chat = draftKeyOf(client, id)
  return useCallback(
    (place: HTMLElement | null) => {
      if (!place) return
      let uncover: (() => void) | undefined
      const watch = new IntersectionObserver(
        (changes) => {
          uncover?.()
          uncover = changes.at(-1)?.isIntersecting ? undefined : covers.add(chat)
        },
        { threshold: 0.5 },
      )
      watch.observe(place)
      return () => {
        watch.disconnect()
        uncover?.()
      }
    },
    [chat],
  )
}
