import { useContext } from 'react'
import { THREAD_UI } from '../../threads/texts'
import type { BlockProps } from './block'
import { OpenSessionButton } from './open-session-button'
import { OpenSessionContext } from './open-session-context'
import { UserBubble } from './user-bubble'

/** A status line about one of a coordinator's threads. */
export const ThreadCard = ({ message: { text, meta } }: BlockProps) => (
  <div role="status" className="flex items-center justify-center gap-2 text-xs text-muted-foreground">
    <span className="min-w-0 wrap-anywhere">{text}</span>
    <OpenSessionButton link={meta?.thread} />
  </div>
)

/** A task that a coordinator gave to a thread, or the memo that tells a coordinator about its threads' reports. */
export const ThreadTask = (props: BlockProps) => (
  <div className="flex flex-col gap-1">
    <ThreadHead thread={props.message.meta?.thread} />
    <UserBubble {...props} />
  </div>
)

const ThreadHead = ({ thread }: Pick<NonNullable<BlockProps['message']['meta']>, 'thread'>) => {
  const open = useContext(OpenSessionContext)
  return (
    <p className="self-end text-xs text-muted-foreground">
      {thread ? THREAD_UI.from(thread.title) : THREAD_UI.wake}
      {thread && open && (
        <button
          type="button"
          aria-label={THREAD_UI.openOf(thread.title)}
          onClick={() => open(thread.key, thread.projectId)}
          className="ml-1.5 underline hover:text-foreground"
        >
          {THREAD_UI.open}
        </button>
      )}
    </p>
  )
}
