import type { MouseEvent, ReactNode } from 'react'
import { BusyDot, Button, PlusIcon } from '../kit'
import { UI } from '../texts'
import type { ChatState } from './chat-state'
import { CHAT_COPY } from './texts'

type Props = {
  state: ChatState
  /** Only the assistant's conversation can be started over. */
  onStartOver?: (event: MouseEvent) => void
  /** The tools' own buttons, in a window without room for the rail. */
  children?: ReactNode
}

const CHIP = 'flex h-6 shrink-0 items-center gap-1.5 rounded-full bg-muted px-2.5 text-xs font-medium'

/** The tools in a chat's header, and chips that say whether the agent works or waits for the person. */
export const ChatTools = ({ state: { phase, held, messages, approvals }, onStartOver, children }: Props) => {
  const working = phase !== 'idle'
  const busy = working || held > 0
  return (
    <>
      <div data-tool-buttons className="contents">
        {children}
        {onStartOver && messages.length > 0 && (
          <Button
            variant="ghost"
            size="sm"
            disabled={busy}
            title={busy ? UI.zunNewBusy : UI.zunNewHint}
            onClick={onStartOver}
          >
            <PlusIcon size={14} />
            {UI.zunNew}
          </Button>
        )}
      </div>
      <div data-tool-chips className="contents">
        {working && (
          <span className={`${CHIP} text-info`}>
            <BusyDot />
            {CHAT_COPY.busyChip}
          </span>
        )}
        {approvals.length > 0 && (
          <span className={`${CHIP} text-warning`}>{CHAT_COPY.approvalsChip(approvals.length)}</span>
        )}
      </div>
    </>
  )
}
