/*
 * Turns the chat's phase and its `held` count into one line of status, followed by the current
 * activity if nothing is held.
 */
import type { Phase } from '@pelmoria/contract'
import { BusyDot, Roll } from '../kit'
import { UI } from '../texts'
import type { ChatState } from './chat-state'
import { CHAT_COPY } from './texts'

/** Shows what the agent is doing; nothing while it is idle. */
export const Status = ({ state: { phase, held, activity } }: { state: ChatState }) => {
  const text = statusText(phase, held)
  if (!text) return null
  return (
    <div role="status" aria-label={CHAT_COPY.progress} className="flex items-center gap-2 text-sm">
      <BusyDot />
      <Roll className="shrink-0 font-medium">{text}</Roll>
      {activity && held === 0 && <span className="-ml-1 truncate text-muted-foreground">· {activity}</span>}
    </div>
  )
}

const statusText = (phase: Phase, held: number) => {
  // `held` goes first, so even an idle chat can show a line: 1 held gives `waitingSlot` when idle
  // and `held` when running.
  if (held > 0) return phase === 'idle' ? UI.waitingSlot : UI.held
  if (phase === 'idle') return null
  return phase === 'starting' ? UI.starting : UI.running
}
