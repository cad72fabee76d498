import type { SubagentView } from '@pelmoria/contract'
import { BusyDot, ChevronRightIcon, Disclosure, EmptyState, rovingList, tooltip } from '../../kit'
import type { RailProps } from '../rail-tab'
import { BACKGROUND_COPY } from './texts'
import { ThreadSection } from './thread-section'

/** The threads and sub-agents of the conversation. */
export const BackgroundTab = (rail: RailProps) => (
  <div className="flex flex-col gap-5 text-sm">
    <ThreadSection {...rail} />
    <section aria-label={BACKGROUND_COPY.subagents} className="group">
      <h3 className="mb-2 text-xs font-semibold group-first:hidden">{BACKGROUND_COPY.subagents}</h3>
      <SubagentSection {...rail} />
    </section>
  </div>
)

/** The sub-agents of the conversation, the latest first. */
const SubagentSection = ({ chat, openSubagent }: RailProps) => {
  const subagents = chat.view?.subagents.toReversed() ?? []
  if (subagents.length === 0) return <EmptyState>{BACKGROUND_COPY.empty}</EmptyState>
  const running = subagents.filter(({ status }) => status === 'running')
  const ended = subagents.filter(({ status }) => status !== 'running')
  return (
    <div ref={rovingList} className="flex flex-col gap-2">
      <Subagents list={running} onOpen={openSubagent} />
      {ended.length > 0 && (
        <Disclosure label={BACKGROUND_COPY.done(ended.length)}>
          <Subagents list={ended} onOpen={openSubagent} />
        </Disclosure>
      )}
    </div>
  )
}

type ListProps = { list: readonly SubagentView[]; onOpen?: (id: string) => void }

const Subagents = ({ list, onOpen }: ListProps) => (
  <ul className="-mx-2 empty:hidden">
    {list.map(({ id, title, agentType, status }) => (
      <li key={id}>
        <button
          type="button"
          {...tooltip([title, agentType].filter(Boolean).join(' · '))}
          onClick={() => onOpen?.(id)}
          className="flex h-8 w-full items-center gap-2 rounded-lg px-2 text-left hover:bg-muted"
        >
          {status === 'running' && <BusyDot label={BACKGROUND_COPY.running} />}
          <span className="min-w-0 flex-1 truncate">{title || agentType || id}</span>
          {status === 'failed' && (
            <span className="text-xs font-medium text-danger">{BACKGROUND_COPY.failed}</span>
          )}
          <ChevronRightIcon size={14} className="shrink-0 text-muted-foreground" />
        </button>
      </li>
    ))}
  </ul>
)
