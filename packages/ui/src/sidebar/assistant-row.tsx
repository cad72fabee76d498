import type { EngineClient } from '@pelmoria/contract'
import { CHAT_COPY } from '../chat'
import { panelDragProps } from './panel-drag'
import { Asking, WorkDot } from './status'
import { SIDEBAR_COPY } from './texts'
import { useZunState } from './use-zun-state'

type Props = { client: EngineClient; current: boolean; onOpen: () => void }

export const AssistantRow = ({ client, current, onOpen }: Props) => {
  const { asking, working, waiting } = useZunState(client)
  return (
    <button
      type="button"
      aria-current={current ? 'page' : undefined}
      onClick={onOpen}
      {...panelDragProps({ kind: 'zun' })}
      className="pill-row flex h-12 w-full items-center gap-3 rounded-xl px-3 text-sm aria-[current=page]:bg-selected"
    >
      <span
        aria-hidden="true"
        className="pill-icon grid size-8 place-items-center rounded-full bg-accent font-semibold text-primary-foreground"
      >
        {CHAT_COPY.assistant[0]}
      </span>
      <span className="flex-1 text-left font-medium">{CHAT_COPY.assistant}</span>
      {asking > 0 ? (
        <Asking count={asking} />
      ) : working ? (
        <WorkDot waiting={waiting} />
      ) : (
        <span className="text-xs text-muted-foreground">{SIDEBAR_COPY.assistantRoom}</span>
      )}
    </button>
  )
}
