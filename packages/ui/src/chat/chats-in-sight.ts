import { type EngineClient, isKeyOf } from '@pelmoria/contract'
import { useCallback } from 'react'
import { PageStore, usePageStore } from '../kit'
import { draftKeyOf } from '../unsaved'

/** What covers chats at the moment, such as a view in full screen. Several things may cover the same chat. */
class Covers extends PageStore<{ list: readonly { chat: string }[] }> {
  /** Counts the chat as covered until the returned function is called. */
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

/**
 * Returns a ref for an element that disappears together with the chat. While less than half of it is visible, the chat
 * counts as covered.
 */
export const useSightOfChat = (client: EngineClient, id: string) => {
  const chat = draftKeyOf(client, id)
  return useCallback(
    (place: HTMLElement | null) => {
      if (!place) return
      let uncover: (() => void) | undefined
      const observer = new IntersectionObserver(
        (changes) => {
          uncover?.()
          uncover = changes.at(-1)?.isIntersecting ? undefined : covers.add(chat)
        },
        { threshold: 0.5 },
      )
      observer.observe(place)
      return () => {
        observer.disconnect()
        uncover?.()
      }
    },
    [chat],
  )
}
