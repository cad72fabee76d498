/*
 * Renders a coordinator's threads as sections with a heading and a count, in the order that
 * `groupThreads` returns. Each row shows the title, the latest brief if there is one, and a chip,
 * and its button reports the thread's key and project through `onOpen`. The tab keeps no state, so
 * it shows just what its caller passes in.
 */
import type { ThreadView } from '@pelmoria/contract'
import { Button, ChevronRightIcon, EmptyState, rovingList, tooltip } from '../kit'
import { THREAD_UI } from './texts'
import { ThreadChip } from './thread-chip'
import { groupThreads, threadViewState } from './thread-groups'

type Props = { threads: readonly ThreadView[]; onOpen: (key: string, projectId: string) => void }

/** The threads of a coordinator, grouped by state. */
export const ThreadsTab = ({ threads, onOpen }: Props) => {
  const groups = groupThreads(threads)
  // Tests the groups and not `threads`, because removed threads belong to no group: a list of
  // nothing but removed ones must also show the empty text.
  if (groups.length === 0) return <EmptyState>{THREAD_UI.empty}</EmptyState>
  return (
    <div ref={rovingList} className="flex flex-col gap-3">
      {groups.map(({ group, list }) => (
        <section key={group} aria-label={THREAD_UI.groups[group]}>
          <h4 className="text-xs text-muted-foreground">
            {THREAD_UI.groups[group]} {list.length}
          </h4>
          <ul className="mt-1 flex flex-col gap-1">
            {list.map((thread) => (
              <li key={thread.id}>
                <Thread thread={thread} onOpen={() => onOpen(thread.key, thread.projectId)} />
              </li>
            ))}
          </ul>
        </section>
      ))}
    </div>
  )
}

/**
 * The chip shows the thread's own state, which can differ from the heading above it: a finished
 * thread that needs the person is listed under `waiting` but its chip says `끝남`. In the brief,
 * empty parts are filtered out before joining, so a brief with only a next step starts without a
 * stray dot. The button's label includes the title, since its visible word is the same in every
 * row.
 */
const Thread = ({ thread, onOpen }: { thread: ThreadView; onOpen: () => void }) => {
  const { title, brief } = thread
  return (
    <div className="flex items-center gap-2">
      <div className="min-w-0 flex-1">
        <p {...tooltip(title)} className="truncate">
          {title}
        </p>
        {brief && (
          <p {...tooltip(`${brief.done} · ${brief.next}`)} className="truncate text-xs text-muted-foreground">
            {[brief.done, brief.next && THREAD_UI.next(brief.next)].filter(Boolean).join(' · ')}
          </p>
        )}
      </div>
      <ThreadChip state={threadViewState(thread)} />
      <Button variant="ghost" size="sm" aria-label={THREAD_UI.openOf(title)} onClick={onOpen}>
        {THREAD_UI.open}
        <ChevronRightIcon size={14} />
      </Button>
    </div>
  )
}
