import type { EngineClient, SessionView } from '@pelmoria/contract'
import { isCoordinatorView } from './is-coordinator-view'
import { THREAD_UI } from './texts'
import { useThreads } from './use-threads'

/** Tells where the approvals of a coordinator's threads are, when there is no rail that lists the threads. */
export const ThreadsNote = ({ client, view }: { client: EngineClient; view: SessionView }) =>
  useThreads(client, view.key, isCoordinatorView(view)).length > 0 && (
    <p className="px-4 pb-2 text-xs text-muted-foreground">{THREAD_UI.approveThere}</p>
  )
