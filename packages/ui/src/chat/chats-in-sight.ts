import { type EngineClient, isKeyOf } from '@pelmoria/contract'
import { useCallback } from 'react'
import { PageStore, usePageStore } from '../kit'
import { draftKeyOf } from '../unsaved'

/** The things that cover the chats of open conversations. */
class Covers extends PageStore<{ list: readonly { chat: string }[] }> {
  /** Returns the function that removes the cover. */
  add(chat: string): () => void {
    const cover = { chat }
    this.set({ list: [...this.state.list, cover] })
    return () => this.set({ list: this.state.list.filter((one) => one !== cover) })
  }
}

const covers = new Covers({ list: [] })

/** Reports that something covers the whole chat, until the returned function is called. */
export const coverChat = (client: EngineClient, sessionKey: string) =>
  covers.add(draftKeyOf(client, isKeyOf('zun', sessionKey) ? 'zun' : sessionKey))

/** The open conversations whose chat is visible. */
export const useChatsInSight = (client: EngineClient, ids: readonly string[]): string[] => {
  const { list } = usePageStore(covers)
  return ids.filter((id) => !list.some(({ chat }) => chat === draftKeyOf(client, id)))
}

/** A ref for an element that is hidden or scrolled away together with the chat. */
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
