import type { EngineClient, MailBox, MailboxPage } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { hasMore, NO_MAIL, refreshedMail, withMore } from './mail-pages'

export interface MailFilter {
  box: MailBox
  query: string
  /** Without it, the list has the mail of all accounts. */
  accountId?: string
}

interface ListState {
  /** Undefined while the first page loads. */
  pages?: MailboxPage
  problem?: string
  loadingMore?: boolean
}

/** The loaded pages of a mailbox. `linked` names the linked accounts, so that the list reloads when they change. */
export const useMailList = (client: EngineClient, filter: MailFilter, linked: string) => {
  const [state, setState] = useState<ListState>({})
  /** The number of the latest load. Answers to earlier loads are ignored. */
  const sequence = useRef(0)

  const ask = (
    cursor: MailboxPage['next'] | undefined,
    merge: (old: MailboxPage, answer: MailboxPage) => MailboxPage,
  ) => {
    const number = cursor ? sequence.current : ++sequence.current
    const show = (change: (old: MailboxPage) => ListState) =>
      number === sequence.current && setState(({ pages = NO_MAIL }) => change(pages))
    client.call('mailbox.list', { ...filter, ...(cursor && { cursor }) }).then(
      (answer) => show((old) => ({ pages: merge(old, answer) })),
      // Without `next`, scrolling does not request a failed page again.
      ({ message }: Error) =>
        show((old) => ({ pages: cursor ? { ...old, next: {} } : old, problem: message })),
    )
  }
  const load = () => {
    setState({})
    ask(undefined, refreshedMail)
  }
  const loadMore = () => {
    const { pages, loadingMore } = state
    if (!pages || !hasMore(pages) || loadingMore) return
    setState({ pages, loadingMore: true })
    ask(pages.next, withMore)
  }
  const removeDraft = (accountId: string, draftId: string) =>
    setState(({ pages, ...rest }) => ({
      ...rest,
      pages: pages && {
        ...pages,
        items: pages.items.filter((item) => item.accountId !== accountId || item.draftId !== draftId),
      },
    }))

  const onFilter = useEffectEvent(load)
  const onChanged = useEffectEvent(() => {
    setState(({ pages }) => ({ pages }))
    ask(undefined, refreshedMail)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: these decide what is listed
  useEffect(() => onFilter(), [filter.box, filter.query, filter.accountId, linked])
  // A reconnect replaces the client by a copy. The list is then refreshed, or loaded from scratch if a load had failed.
  const onClient = useEffectEvent(() => {
    if (state.problem !== undefined) load()
    else if (state.pages) onChanged()
  })
  useEffect(() => {
    onClient()
    return client.onEvent(({ type }) => type === 'mailbox.changed' && onChanged())
  }, [client])

  return { ...state, load, loadMore, removeDraft }
}

export type MailListState = ReturnType<typeof useMailList>
