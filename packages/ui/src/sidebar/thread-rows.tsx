/*
 * Lists a coordinator's threads as `SubRow`s with a state chip, and hands the whole session to
 * `onOpen`.
 */
import { type SessionView, threadStateNow } from '@pelmoria/contract'
import { ThreadChip } from '../threads'
import { THREAD_UI } from '../threads/texts'
import { SubRow } from './sub-row'

type Props = {
  coordinator: SessionView
  list: readonly SessionView[]
  currentKey?: string
  onOpen: (session: SessionView) => void
}

/** The threads of a coordinator. */
export const ThreadRows = ({ coordinator, list, currentKey, onOpen }: Props) => {
  // Without this, a coordinator with no threads would still get an empty, labelled list.
  if (list.length === 0) return null
  return (
    <ul aria-label={THREAD_UI.threadsOf(coordinator.title)}>
      {list.map((thread) => {
        // An open question comes first: a thread with `asking` at 2 is "waiting" whatever
        // `threadStateNow` would say. A falsy state draws no chip.
        const state = thread.asking ? 'waiting' : threadStateNow(thread)
        return (
          <li key={thread.key}>
            <SubRow title={thread.title} current={thread.key === currentKey} onOpen={() => onOpen(thread)}>
              {state && <ThreadChip state={state} />}
            </SubRow>
          </li>
        )
      })}
    </ul>
  )
}
