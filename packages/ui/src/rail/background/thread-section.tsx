import { isCoordinatorView, ThreadsTab, useThreads } from '../../threads'
import { THREAD_UI } from '../../threads/texts'
import type { RailProps } from '../rail-tab'

/** The conversations that work for this one, if there are any. */
export const ThreadSection = ({ client, chat: { state, view, openSession } }: RailProps) => {
  const threads = useThreads(client, state.key, isCoordinatorView(view) && openSession !== undefined)
  if (threads.length === 0 || !openSession) return null
  return (
    <section aria-label={THREAD_UI.tab}>
      <h3 className="mb-2 text-xs font-semibold">{THREAD_UI.tab}</h3>
      <ThreadsTab threads={threads} onOpen={openSession} />
    </section>
  )
}
